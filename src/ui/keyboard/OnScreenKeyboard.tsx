import { type CSSProperties, useLayoutEffect, useState, useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import type { Direction } from '../focus/facingRect';
import { type TextField, textEditing } from '../focus/textEditing';
import { MaterialIcon, type MaterialIconName } from '../icons/MaterialIcon';
import { layerColors } from '../layerColors';
import {
  type KeyAction,
  type KeyboardKey,
  type KeyPlace,
  LETTERS,
  moveOnKeyboard,
  NUMBERS,
  SIGNS,
} from './keyboardLayout';
import { deleteBackwards, insertText, pressReturn } from './typeInto';

const MARGIN = 12;
const CAPTION = 16;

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

const isForNumbers = ({ inputMode, type }: TextField) =>
  inputMode === 'numeric' || inputMode === 'decimal' || type === 'tel';

function OnScreenKeyboard({ field }: { field: TextField }) {
  const [isShifted, setShifted] = useState(false);
  const [showsSigns, setShowsSigns] = useState(false);
  const letters = showsSigns ? SIGNS : LETTERS;
  const layout = isForNumbers(field) ? NUMBERS : letters;
  const [place, setPlace] = useState<KeyPlace>(() => ({ row: layout === NUMBERS ? 0 : 1, column: 0 }));
  // Its return key then ends the edit, instead of writing the letter that is chosen on the screen.
  const [typesByHand, setTypesByHand] = useState(false);
  const width = layout[0]?.reduce((sum, key) => sum + key.width, 0) ?? 1;

  const press = ({ text, action }: KeyboardKey) => {
    if (action === 'delete') deleteBackwards();
    else if (action === 'return') pressReturn(field);
    else if (action === 'signs') setShowsSigns(!showsSigns);
    else if (action === 'shift') setShifted(!isShifted);
    else insertText(action === 'space' ? ' ' : shifted(text ?? '', isShifted));
    if (text) setShifted(false);
  };
  const key = layout[place.row]?.[place.column];
  useLayoutEffect(() => {
    textEditing.keys = (name, isRepeat) => {
      const direction = DIRECTIONS[name];
      if (direction) {
        setTypesByHand(false);
        setPlace((from) => moveOnKeyboard(layout, from, direction));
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

  // Never over the field that is being written, nor over its caption: the keys become lower instead.
  const { top, bottom } = field.getBoundingClientRect();
  const [above, below] = [top - CAPTION, window.innerHeight - bottom];
  const edge: CSSProperties = below < above ? { top: MARGIN } : { bottom: MARGIN };
  return (
    <div aria-hidden style={{ ...styles.stage, ...edge }}>
      <div
        data-testid="on-screen-keyboard"
        style={{
          ...styles.board,
          width: width > 5 ? 'min(760px, 94vw)' : 'min(280px, 94vw)',
          maxHeight: Math.max(above, below) - 2 * MARGIN,
          gridTemplateColumns: `repeat(${width}, 1fr)`,
          background: layerColors.surface,
          borderColor: layerColors.border,
        }}
      >
        {layout.flatMap((row, rowIndex) =>
          row.map((each, column) => (
            <Key
              key={each.action ?? each.text}
              isActive={each.action === 'shift' && isShifted}
              isChosen={!typesByHand && rowIndex === place.row && column === place.column}
              label={labelOf(each, isShifted, showsSigns)}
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

const labelOf = ({ text = '', action }: KeyboardKey, isShifted: boolean, showsSigns: boolean) => {
  if (action === 'signs') return showsSigns ? 'abc' : '#+=';
  return shifted(text, isShifted);
};

const shifted = (text: string, isShifted: boolean) =>
  isShifted && text.length === 1 ? text.toUpperCase() : text;

const ACTION_ICONS: Partial<Record<KeyAction, MaterialIconName>> = {
  delete: 'backspace',
  shift: 'keyboard-capslock',
  return: 'keyboard-return',
  space: 'space-bar',
};

const RETURN_ICONS: Record<string, MaterialIconName> = {
  done: 'check',
  go: 'arrow-forward',
  next: 'arrow-forward',
  search: 'search',
  send: 'send',
};

interface KeyProps {
  of: KeyboardKey;
  label: string;
  isChosen: boolean;
  isActive: boolean;
  returnHint: string;
  onPress(): void;
}

function Key({ of: { action, width }, label, isChosen, isActive, returnHint, onPress }: KeyProps) {
  const icon = (action === 'return' && RETURN_ICONS[returnHint]) || (action && ACTION_ICONS[action]);
  const color = isActive ? layerColors.accent : layerColors.text;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the D-pad moves on it
    <div
      onClick={onPress}
      style={{
        ...styles.key,
        gridColumn: `span ${width}`,
        color,
        background: isChosen ? layerColors.accentSoft : layerColors.key,
        borderColor: isChosen ? layerColors.accent : 'transparent',
      }}
    >
      {icon ? <MaterialIcon name={icon} size={20} color={color} /> : label}
    </div>
  );
}

const styles: Record<'stage' | 'board' | 'key', CSSProperties> = {
  stage: {
    position: 'fixed',
    left: 0,
    right: 0,
    zIndex: 3000,
    display: 'flex',
    justifyContent: 'center',
    pointerEvents: 'none',
  },
  board: {
    boxSizing: 'border-box',
    display: 'grid',
    gridAutoRows: 'minmax(0, 42px)',
    gap: 6,
    padding: 12,
    border: '1px solid',
    borderRadius: 18,
    boxShadow: '0 18px 48px rgba(0,0,0,0.5)',
    pointerEvents: 'auto',
  },
  key: {
    minHeight: 0,
    display: 'flex',
    alignItems: 'center',
    justifyContent: 'center',
    border: '2px solid',
    borderRadius: 9,
    font: '600 16px/1 inherit',
    fontFamily: 'inherit',
    fontSize: 16,
    userSelect: 'none',
  },
};
