import type { HostLoss } from '../native/host/connectToHost';

interface NoticeTexts {
  title: string;
  message: string;
  /** Present when the person has to decide. */
  action?: string;
}

// The app's own texts load with the app, which may be what is missing here.
const TEXTS: Record<string, Record<HostLoss, NoticeTexts>> = {
  en: {
    gone: {
      title: 'Velmora has stopped',
      message: 'Start it again, and open the address that it shows then.',
    },
    takenOver: {
      title: 'Velmora is open in another window',
      message: 'It runs in one window at a time.',
      action: 'Continue here',
    },
  },
  de: {
    gone: {
      title: 'Velmora wurde beendet',
      message: 'Starte es neu und öffne die Adresse, die es dann anzeigt.',
    },
    takenOver: {
      title: 'Velmora ist in einem anderen Fenster geöffnet',
      message: 'Es läuft immer nur in einem Fenster.',
      action: 'Hier fortfahren',
    },
  },
  fr: {
    gone: { title: 'Velmora s’est arrêté', message: 'Relancez-le, puis ouvrez l’adresse qu’il affichera.' },
    takenOver: {
      title: 'Velmora est ouvert dans une autre fenêtre',
      message: 'Il fonctionne dans une seule fenêtre à la fois.',
      action: 'Continuer ici',
    },
  },
  el: {
    gone: {
      title: 'Το Velmora σταμάτησε',
      message: 'Ξεκινήστε το ξανά και ανοίξτε τη διεύθυνση που θα εμφανίσει.',
    },
    takenOver: {
      title: 'Το Velmora είναι ανοιχτό σε άλλο παράθυρο',
      message: 'Λειτουργεί σε ένα μόνο παράθυρο κάθε φορά.',
      action: 'Συνέχεια εδώ',
    },
  },
};

const STYLE = `
  .host-notice {
    position: fixed; inset: 0; z-index: 2147483647; display: flex; flex-direction: column;
    align-items: center; justify-content: center; gap: 1.2vmax; padding: 5vmin; text-align: center;
    background: #07070a; color: #f5f5f7; font: 500 max(16px, 1.5vmax)/1.5 -apple-system, sans-serif;
  }
  .host-notice h1, .host-notice p { text-wrap: balance; }
  .host-notice h1 { margin: 0; font-size: max(24px, 2.6vmax); font-weight: 600; line-height: 1.25; }
  .host-notice p { margin: 0; color: #a0a0ad; }
  .host-notice button {
    margin-top: 1.2vmax; padding: 0.7em 1.6em; border: 0; border-radius: 0.6em; font: inherit;
    background: #e85d1c; color: #fff; outline: 3px solid rgba(232, 93, 28, 0.55); outline-offset: 3px;
  }
`;

/** Covers the whole page, which no longer has a host. */
export function showHostNotice(loss: HostLoss, language: string, onAction?: () => void): void {
  const { title, message, action } = (TEXTS[language] ?? TEXTS.en!)[loss];
  const notice = document.createElement('div');
  notice.className = 'host-notice';
  notice.setAttribute('role', 'alert');
  const style = document.createElement('style');
  style.textContent = STYLE;
  notice.append(style, element('h1', title), element('p', message));
  document.body.append(notice);
  if (!action) return;
  const button = element('button', action);
  button.onclick = () => onAction?.();
  notice.append(button);
  button.focus();
}

function element<K extends keyof HTMLElementTagNameMap>(name: K, text: string): HTMLElementTagNameMap[K] {
  const created = document.createElement(name);
  created.textContent = text;
  return created;
}
