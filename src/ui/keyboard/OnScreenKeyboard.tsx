import { type CSSProperties, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import type { Direction } from '../focus/facingRect';
import { type TextField, textEditing } from '../focus/textEditing';
import { layerColors } from '../layerColors';
import { KeyCap } from './KeyCap';
import {
  firstKey,
  type KeyboardKey,
  type KeyboardKind,
  type KeyboardPage,
  keyboardLayout,
  moveOnKeyboard,
  nextPage,
} from './keyboardLayout';
import { liftAboveKeyboard } from './liftAboveKeyboard';
import { deleteBackwards, insertText, pressReturn, showEnd } from './typeInto';
import { wantsCapital } from './wantsCapital';

/** The same for every field, so that the keyboard always stands in its place. */
const HEIGHT = 248;

const PAGE_LABELS: Record<KeyboardPage, string> = { latin: 'abc', greek: 'αβγ', signs: '#+=' };

const DIRECTIONS: Record<string, Direction> = {
  ArrowUp: 'up',
  ArrowDown: 'down',
  ArrowLeft: 'left',
  ArrowRight: 'right',
};

/** Draws the keyboard whenever a field is edited, above every layer. */
export function startOnScreenKeyboard(): void {
  createRoot(document.body.appendChild(document.createElement('div'))).render(<KeyboardHost />);
}

function KeyboardHost() {
  const field = useSyncExternalStore(textEditing.subscribe, () => textEditing.field);
  return field && <OnScreenKeyboard field={field} />;
}

function kindOf({ inputMode, type }: TextField): KeyboardKind {
  if (inputMode === 'numeric' || inputMode === 'decimal' || type === 'tel') return 'number';
  return inputMode === 'url' || type === 'url' ? 'address' : 'text';
}

function OnScreenKeyboard({ field }: { field: TextField }) {
  const [page, setPage] = useState<KeyboardPage>('latin');
  const kind = kindOf(field);
  const layout = keyboardLayout(kind, page);
  const pageAhead = nextPage(page, kind, document.documentElement.lang);
  const [place, setPlace] = useState(() => firstKey(kind, !field.value));
  // Its return key then ends the edit, instead of writing the letter that is chosen on the screen.
  const [typesByHand, setTypesByHand] = useState(false);
  const [isCapital, switchCase, endSwitch] = useCapitals(field);
  const cased = (text = '') => (isCapital && text.length === 1 ? text.toUpperCase() : text);

  const press = ({ text, action }: KeyboardKey) => {
    if (action === 'delete') deleteBackwards();
    else if (action === 'return') pressReturn(field);
    else if (action === 'nextPage') setPage(pageAhead);
    else if (action === 'shift') switchCase();
    else insertText(action === 'space' ? ' ' : cased(text));
    if (text) endSwitch();
  };
  const key = layout[place.row]?.[place.column];
  useLayoutEffect(() => {
    textEditing.keys = (name, isRepeat) => {
      const direction = DIRECTIONS[name];
      if (direction) {
        setTypesByHand(false);
        setPlace((from) => moveOnKeyboard(layout, from, direction, isRepeat));
      } else if (name !== 'Enter') {
        if (name.length === 1 || name === 'Backspace') setTypesByHand(true);
        return false;
      } else if (typesByHand) {
        if (!isRepeat) pressReturn(field);
      } else if (key && (!isRepeat || key.action === 'delete')) press(key);
      return true;
    };
    return () => {
      textEditing.keys = () => false;
    };
  });
  useLayoutEffect(() => showEnd(field), [field]);
  // Again with each press: a message above the field may have moved it meanwhile.
  useLayoutEffect(() => liftAboveKeyboard(field, HEIGHT));

  const columns = layout[0]?.length ?? 1;
  return (
    <div
      aria-hidden
      data-testid="on-screen-keyboard"
      style={{ ...styles.board, background: layerColors.surface, borderColor: layerColors.border }}
    >
      <div
        style={{
          ...styles.keys,
          width: columns * 72,
          gridTemplateColumns: `repeat(${columns}, minmax(0, 1fr))`,
        }}
      >
        {layout.flatMap((row, rowIndex) =>
          row.map((each, column) => (
            <KeyCap
              // biome-ignore lint/suspicious/noArrayIndexKey: some signs stand in two rows
              key={`${rowIndex} ${each.action ?? each.text}`}
              isActive={each.action === 'shift' && isCapital}
              isChosen={!typesByHand && rowIndex === place.row && column === place.column}
              label={each.action === 'nextPage' ? PAGE_LABELS[pageAhead] : cased(each.text)}
              of={each}
              onPress={() => press(each)}
              returnHint={field.enterKeyHint}
            />
          )),
        )}
      </div>
    </div>
  );
}

/** Whether the next letter is a capital: as the field wants it, until the shift key says otherwise for one letter. */
function useCapitals(field: TextField): [isCapital: boolean, switchCase: () => void, endSwitch: () => void] {
  const isWanted = useSyncExternalStore(
    (run) => {
      field.addEventListener('input', run);
      return () => field.removeEventListener('input', run);
    },
    () => {
      const textBefore = field.value.slice(0, field.selectionStart ?? undefined);
      return wantsCapital({ type: field.type, autocapitalize: field.autocapitalize, textBefore });
    },
  );
  const [isSwitched, setSwitched] = useState(false);
  return [isWanted !== isSwitched, () => setSwitched(!isSwitched), () => setSwitched(false)];
}

const styles: Record<'board' | 'keys', CSSProperties> = {
  board: {
    position: 'fixed',
    left: 0,
    right: 0,
    bottom: 0,
    zIndex: 3000,
    boxSizing: 'border-box',
    height: HEIGHT,
    display: 'flex',
    justifyContent: 'center',
    padding: 12,
    borderWidth: '1px 0 0',
    borderStyle: 'solid',
  },
  keys: { maxWidth: '100%', display: 'grid', gridAutoRows: 'minmax(0, 1fr)', gap: 8 },
};
