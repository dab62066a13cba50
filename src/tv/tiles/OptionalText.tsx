import { Text, type TextProps } from '../../ui/ui';

/** A text that takes no room when there is none. */
export function OptionalText({ children, ...props }: TextProps & { children: string | null | undefined }) {
  return children ? <Text {...props}>{children}</Text> : null;
}
