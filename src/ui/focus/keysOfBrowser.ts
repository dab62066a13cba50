import { fillsScreen } from '../../native/closeAppWindow';
import { deviceFacts } from '../../native/deviceFacts';
import { isPlaying } from './answerMediaRequests';
import { textEditing } from './textEditing';

/** By these people end the app, or a full screen that is not ours. */
const ENDING_KEYS = /^(F4|F11|Q|W)$/;
const OPENING_KEYS = /^(F\d+|Browser.*|ContextMenu)$/;
/** With Ctrl, or the command key of a Mac. */
const EDITING_KEYS = /^([ACVXYZ]|Arrow.*|Home|End|Insert|Delete|Backspace)$/;
/** With Shift, the browser opens its tools for developers, or the cleaning of its data, for some of them. */
const SHIFTED_EDITING_KEYS = /^([VZ]|Arrow.*|Home|End)$/;
/** What some keyboards write only with Alt, such as "@". */
const SIGNS = /^(\W|Dead)$/;

/** Letters by their place where the keyboard writes in another alphabet, as the browser takes them. */
const nameOf = ({ key, code }: KeyboardEvent): string =>
  /^[a-z]$/i.test(key) ? key.toUpperCase() : (/^Key(.)$/.exec(code)?.[1] ?? key);

function edits(event: KeyboardEvent): boolean {
  if (!textEditing.field) return false;
  if (event.altKey) return SIGNS.test(event.key);
  return (event.shiftKey ? SHIFTED_EDITING_KEYS : EDITING_KEYS).test(nameOf(event));
}

/**
 * Whether the browser may do what it does with a key by itself. On a television it may not: no remote leads out of a print
 * dialog, a help page or a question, and many remotes press the shortcuts that open them for "pause" or "record".
 */
export function mayReachBrowser(event: KeyboardEvent): boolean {
  if (!deviceFacts.isTV || !fillsScreen()) return true;
  const name = nameOf(event);
  if (!(event.ctrlKey || event.altKey || event.metaKey))
    return !OPENING_KEYS.test(name) || ENDING_KEYS.test(name);
  return ENDING_KEYS.test(name) || edits(event);
}

/**
 * Many remotes are keyboards that press the shortcuts of a media centre, by the places of their keys: Ctrl+P for pause,
 * Ctrl+Shift+P for play, Ctrl+B to go back.
 */
export function readShortcut({ code, ctrlKey, shiftKey, repeat }: KeyboardEvent): string | null {
  if (!ctrlKey || repeat) return null;
  if (code === 'KeyP') return shiftKey && isPlaying() ? null : 'MediaPlayPause';
  return code === 'KeyB' ? 'MediaRewind' : null;
}
