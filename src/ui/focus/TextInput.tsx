import type { ComponentType, Ref } from 'react';
import {
  TextInput as PlainTextInput,
  type TextInputProps as PlainTextInputProps,
  StyleSheet,
} from 'react-native';
import { deviceFacts } from '../../native/deviceFacts';
import type { FocusChangeEvent } from './FocusNode';
import { textEditing } from './textEditing';
import { type TvElement, type TvFocusProps, toNodeProps } from './tvProps';
import { useFocusNode } from './useFocusNode';

export interface TextInputElement extends TvElement {
  clear(): void;
  isFocused(): boolean;
}

export type TextInputProps = Omit<PlainTextInputProps, keyof TvFocusProps> &
  TvFocusProps & {
    ref?: Ref<TextInputElement>;
    tabIndex?: 0 | -1;
    /** On TV the field takes focus for its edit only, from an element that shows its text otherwise. */
    transientFocus?: boolean;
  };

const HostTextInput = PlainTextInput as unknown as ComponentType<TextInputProps>;

/**
 * What is secret is hidden by its look alone. Of a field for passwords the browser would offer to keep what people type, the
 * PIN for the children too, in a window over the app. And an address begins to hide its text with the letter that makes it
 * hold a login: a field that became one for passwords would set the caret back before that letter.
 */
function BaseTextInput({ secureTextEntry, style, ...props }: TextInputProps) {
  const secret =
    secureTextEntry && ({ autoCapitalize: 'none', autoComplete: 'off', spellCheck: false } as const);
  return <HostTextInput {...props} {...secret} style={[style, secureTextEntry && styles.hidden]} />;
}

function TvTextInput({ ref, onFocus, onBlur, focusable, transientFocus, ...props }: TextInputProps) {
  const isFocusable = focusable ?? !props.disabled;
  const edit = ({ target }: { target: unknown }) => textEditing.begin(target as HTMLInputElement);
  const attach = useFocusNode(
    {
      ...toNodeProps(props, isFocusable),
      transient: transientFocus,
      onFocus(event: FocusChangeEvent) {
        if (props.showSoftInputOnFocus !== false) edit(event);
        onFocus?.(event);
      },
      onBlur(event: FocusChangeEvent) {
        if (textEditing.field === event.target) textEditing.end();
        onBlur?.(event);
      },
      onPress: edit,
    },
    ref as Ref<TvElement>,
  );
  return <BaseTextInput {...props} ref={attach as Ref<TextInputElement>} tabIndex={-1} />;
}
TvTextInput.displayName = 'TextInput';

/** A field of text. On TV it is edited while it holds focus, with the on-screen keyboard beside it. */
export const TextInput: ComponentType<TextInputProps> = deviceFacts.isTV ? TvTextInput : BaseTextInput;

const styles = StyleSheet.create({ hidden: { WebkitTextSecurity: 'disc' } });
