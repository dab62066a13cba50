/*
 * Provides one themed text field in two builds, and the platform decides once, at load, which of
 * them is exported. The phone build is a plain input with a focus look. The TV build lays a
 * pressable display and a real input in one slot: pressing the display turns on `editing`, an
 * effect then focuses the input, and submit, back or a loss of focus turns it off again. Both
 * parts show the same text, and their focus flags together decide the field's look.
 */
import { type Ref, useCallback, useEffect, useImperativeHandle, useRef, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { setRef } from '../../ui/setRef';
import {
  type FocusChangeEvent,
  type StyleProp,
  Text,
  TextInput,
  type TextInputElement,
  type TextInputProps,
  type TextStyle,
  type TvElement,
  useHardwareBack,
  View,
} from '../../ui/ui';
import { requestTvFocus } from '../focus/focusTvTargetAfterScroll';
import { TVPressable } from '../tiles/TVPressable';
import { useFocusFlag } from '../tiles/useFocusFlag';
import { phoneFieldStyle, type TextInputColors, tvFieldStyles } from './textInputLook';

export interface ThemedTextInputElement extends TextInputElement {
  /** The two are missing on a phone. */
  isTVEditing?(): boolean;
  endTVEditing?(returnFocus?: boolean): void;
}

export type ThemedTextInputProps = Omit<TextInputProps, 'ref' | 'style'> &
  TextInputColors & {
    ref?: Ref<ThemedTextInputElement>;
    style?: StyleProp<TextStyle>;
    /** On TV gets the element that holds the remote's focus, for links that lead to the field. */
    tvFocusTargetRef?: Ref<TvElement>;
  };

/**
 * The TV ref is taken out here so that it doesn't reach the input as an unknown prop.
 */
function PhoneTextInput({ tvFocusTargetRef: _, ...props }: ThemedTextInputProps) {
  const { backgroundColor, borderColor, focusedBorderColor, textColor, style, ...field } = props;
  const { focused, onFocus, onBlur } = useFocusFlag(field);
  const colors = { backgroundColor, borderColor, focusedBorderColor, textColor };
  return (
    <TextInput {...field} onBlur={onBlur} onFocus={onFocus} style={phoneFieldStyle(colors, focused, style)} />
  );
}

/**
 * Shows its text like a button and is edited once it is selected: passing over it with the remote must not bring up
 * the keyboard. The edit lasts as long as the input inside has the focus.
 */
function TvTextInput(props: ThemedTextInputProps) {
  const { ref, tvFocusTargetRef, style, value, defaultValue, onChangeText, onSubmitEditing, ...rest } = props;
  const { backgroundColor, borderColor, focusedBorderColor, textColor, ...others } = rest;
  // The focus links go to the display and not to the input, because the display is what the remote
  // reaches while nothing is being edited.
  const { hasTVPreferredFocus, nextFocusUp, nextFocusDown, nextFocusLeft, nextFocusRight, ...field } = others;
  const links = { hasTVPreferredFocus, nextFocusUp, nextFocusDown, nextFocusLeft, nextFocusRight };
  const displayRef = useRef<TvElement>(null);
  const inputRef = useRef<TextInputElement>(null);
  const [editing, setEditing] = useState(false);
  // Typed text is kept here even when the caller controls `value`; `value` wins as long as it is
  // neither null nor undefined, so a controlled field shows only what its caller accepts.
  const [ownText, setOwnText] = useState(defaultValue ?? '');
  const display = useFocusFlag(field);
  const input = useFocusFlag(field);
  const text = value ?? ownText;
  // Focus moves from the display to the input when an edit starts, so either flag counts and the
  // field keeps its focused look throughout.
  const focused = display.focused || input.focused;

  // Only now can the input take focus.
  useEffect(() => {
    if (editing) inputRef.current?.focus?.();
  }, [editing]);
  // Does nothing outside an edit, so repeated calls don't pull focus back. Otherwise focus is
  // requested for the display first, unless the caller declines, and then the input is made
  // unfocusable by the state change.
  const endEditing = (returnFocus = true) => {
    if (!editing) return;
    if (returnFocus) requestTvFocus(displayRef.current);
    setEditing(false);
  };
  // Handled only during an edit: the back key then closes the edit and is consumed, so it doesn't
  // also leave the screen.
  useHardwareBack(() => {
    endEditing();
    return true;
  }, editing);
  const changeText = (next: string) => {
    setOwnText(next);
    onChangeText?.(next);
  };
  // Without a dependency list the handle is rebuilt after each render, which keeps `focused`,
  // `editing` and `endEditing` in it current.
  useImperativeHandle(ref, () => ({
    focus: () => requestTvFocus(displayRef.current),
    blur() {
      // Passing false keeps the display from receiving the focus that is just being given up.
      endEditing(false);
      displayRef.current?.blur?.();
    },
    clear() {
      inputRef.current?.clear();
      // Goes through `changeText` so that the display's text is emptied and the caller is told as
      // well.
      changeText('');
    },
    isFocused: () => focused,
    isTVEditing: () => editing,
    endTVEditing: endEditing,
    setNativeProps: (native) => inputRef.current?.setNativeProps?.(native),
  }));
  // One element has to reach two refs. The callback stays the same between renders, as otherwise
  // React would call it with null and then the element again each time.
  const attachDisplay = useCallback(
    (element: TvElement | null) => {
      displayRef.current = element;
      setRef(tvFocusTargetRef, element);
    },
    [tvFocusTargetRef],
  );

  const colors = { backgroundColor, borderColor, focusedBorderColor, textColor };
  const styles = tvFieldStyles(colors, { focused, editing }, style);
  // Spreading counts code points and not UTF-16 units: an "a" followed by one emoji outside the
  // basic plane gives two asterisks, where `text.length` would give three.
  const shownText = field.secureTextEntry ? '*'.repeat([...text].length) : text;
  const placeholderColor = { color: field.placeholderTextColor ?? textColor };
  return (
    <View style={styles.slot}>
      <TVPressable
        {...links}
        ref={attachDisplay}
        accessibilityLabel={field.accessibilityLabel ?? field.placeholder}
        accessibilityRole="button"
        accessibilityValue={field.accessibilityValue}
        enableTVFocusStyle={false}
        onBlur={display.onBlur}
        onFocus={display.onFocus}
        onPress={() => setEditing(true)}
        style={styles.display}
      >
        <Text numberOfLines={1} style={[styles.text, !text && placeholderColor]}>
          {shownText || field.placeholder}
        </Text>
      </TVPressable>
      <TextInput
        autoCorrect={false}
        returnKeyType="done"
        spellCheck={false}
        {...field}
        ref={inputRef}
        aria-hidden={!editing}
        focusable={editing}
        multiline={false}
        onBlur={(event: FocusChangeEvent) => {
          // Covers an edit that ends because focus went elsewhere; it leaves focus where it went
          // instead of calling `endEditing`.
          setEditing(false);
          input.onBlur(event);
        }}
        onChangeText={changeText}
        onFocus={input.onFocus}
        onSubmitEditing={(event) => {
          onSubmitEditing?.(event);
          endEditing();
        }}
        pointerEvents={editing ? 'auto' : 'none'}
        style={styles.input}
        transientFocus
        value={text}
      />
    </View>
  );
}

/** The text field in the app's own colours. */
export const ThemedTextInput = isTV ? TvTextInput : PhoneTextInput;
