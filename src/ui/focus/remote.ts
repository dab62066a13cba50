import { createContext } from 'react';
import { clock } from '../../native/clock';
import { fillsScreen } from '../../native/closeAppWindow';
import { deviceFacts } from '../../native/deviceFacts';
import { answerMediaRequests } from './answerMediaRequests';
import { FocusEngine } from './FocusEngine';
import { FocusRoot } from './FocusNode';
import { mayReachBrowser, readShortcut } from './keysOfBrowser';
import { closestNode, isFollowing, pageFocus } from './pageFocus';
import { RemoteControl } from './RemoteControl';
import { textEditing } from './textEditing';

export const focusEngine = new FocusEngine(pageFocus);

export const remoteControl = new RemoteControl(
  focusEngine,
  {
    commit: pageFocus.commit,
    report: pageFocus.report,
    setTimer: (run, ms) => clock.setTimer(run, ms),
    typeKey: (key, isRepeat) => textEditing.typeKey(key, isRepeat),
    endEdit: () => textEditing.end(),
  },
  deviceFacts.isTV,
);

/** The route, modal or side view that a component stands in. A page without a stack is one root. */
export const FocusRootContext = createContext(new FocusRoot('route'));

function end(event: Event): void {
  event.preventDefault();
  event.stopImmediatePropagation();
}

/** Feeds a key as the remote would, for keys that a keyboard lacks. */
export function pressRemoteKey(key: string, holdMs = 0): void {
  remoteControl.keyDown(key, false);
  if (holdMs > 0) clock.setTimer(() => remoteControl.keyUp(key), holdMs);
  else remoteControl.keyUp(key);
}

function listen(): void {
  const options = { capture: true };
  window.addEventListener(
    'keydown',
    (event) => {
      // The on-screen keyboard hands its return key to the field as an event of its own.
      if (!event.isTrusted && textEditing.isTyping) return;
      // Characters are being composed in a text field: its Enter ends that.
      if (event.isComposing) return;
      if (!mayReachBrowser(event)) {
        event.preventDefault();
        const key = readShortcut(event);
        if (key) pressRemoteKey(key);
      }
      if (event.ctrlKey || event.metaKey || event.altKey) return;
      if (remoteControl.keyDown(event.key, event.repeat)) end(event);
    },
    options,
  );
  window.addEventListener('keyup', (event) => remoteControl.keyUp(event.key) && end(event), options);
  window.addEventListener(
    'blur',
    (event) => event.target === window && remoteControl.forgetPresses(),
    options,
  );
  if (!deviceFacts.isTV) return;
  answerMediaRequests(pressRemoteKey);

  window.addEventListener(
    'wheel',
    // Together they would zoom the page.
    (event) => event.ctrlKey && fillsScreen() && event.preventDefault(),
    { capture: true, passive: false },
  );

  // The browser's own ring; a lower rank than any style lets elements draw their outline.
  const style = document.head.appendChild(document.createElement('style'));
  style.textContent = ':where([data-focus-node]:focus) { outline: none }';

  // Screen readers and clicks into a text field move the browser's focus by themselves.
  document.addEventListener('focusin', ({ target }) => {
    if (isFollowing()) return;
    const node = closestNode(target as Element, ({ props }) => props.focusable === true);
    if (node) focusEngine.request(node);
  });
  window.addEventListener(
    'mousedown',
    (event) => {
      if (!(event.target instanceof HTMLInputElement || event.target instanceof HTMLTextAreaElement))
        event.preventDefault();
    },
    options,
  );
  window.addEventListener(
    'click',
    ({ target }) => {
      const node = closestNode(target as Element, ({ props }) => props.focusable === true || !!props.onPress);
      if (node) remoteControl.click(node);
    },
    options,
  );
}

if (typeof window !== 'undefined') listen();
