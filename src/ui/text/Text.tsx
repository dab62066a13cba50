import { type ComponentType, type ReactNode, type Ref, useCallback, useLayoutEffect, useRef } from 'react';
import { Text as PlainText, type TextProps as PlainTextProps, StyleSheet } from 'react-native';
import type { TvElement } from '../focus/tvProps';
import { setRef } from '../setRef';

export type TextProps = PlainTextProps & {
  ref?: Ref<TvElement>;
  /** Smallest part of the size that `adjustsFontSizeToFit` may go down to. */
  minimumFontScale?: number;
};

const BaseText = PlainText as unknown as ComponentType<TextProps>;

const styles = StyleSheet.create({
  // What does not fit is cut at the edge of the line, and g and most of Arabic reach below it.
  wholeLetters: { overflow: 'clip', overflowClipMargin: '0.15em' } as object,
});

// What stays of a long text behind the cut in its middle.
const TAIL_LENGTH = 16;

/** A text that does not fit shrinks as far as it may, and then ends in an ellipsis. */
export function Text(given: TextProps) {
  const props = given.numberOfLines ? { ...given, style: [styles.wholeLetters, given.style] } : given;
  const { ellipsizeMode, children } = props;
  if (props.adjustsFontSizeToFit) return <FittedText {...props} />;
  if (ellipsizeMode === 'middle' && typeof children === 'string') return cutInTheMiddle(props, children);
  return <BaseText {...props} />;
}

function cutInTheMiddle(props: TextProps, text: string): ReactNode {
  const cut = Math.max(0, text.length - TAIL_LENGTH);
  return (
    <BaseText {...props} style={[props.style, { display: 'flex', flexDirection: 'row' }]}>
      <span style={{ overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'pre' }}>
        {text.slice(0, cut)}
      </span>
      <span style={{ flexShrink: 0, whiteSpace: 'pre' }}>{text.slice(cut)}</span>
    </BaseText>
  );
}

const STEP = 0.04;
const DEFAULT_SIZE = 14;
const DEFAULT_SCALE = 0.7;

function shrinkToFit(element: HTMLElement, size: number, smallest: number): void {
  const fits = () =>
    element.scrollWidth <= element.clientWidth && element.scrollHeight <= element.clientHeight + 1;
  for (let scale = 1; ; scale = Math.max(smallest, scale - STEP)) {
    element.style.fontSize = `${size * scale}px`;
    if (scale <= smallest || fits()) return;
  }
}

function FittedText({
  minimumFontScale = DEFAULT_SCALE,
  numberOfLines = 1,
  style,
  ref,
  ...props
}: TextProps) {
  const elementRef = useRef<HTMLElement | null>(null);
  const { fontSize: size = DEFAULT_SIZE, fontWeight } = StyleSheet.flatten(style) ?? {};
  // A button draws its label anew with each change of focus, and each size that is tried lays out the whole page.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the words and their weight decide what fits
  useLayoutEffect(() => {
    const element = elementRef.current;
    if (!element) return;
    shrinkToFit(element, size, minimumFontScale);
    // The room may change without this text: only its width counts, since the height follows the size chosen.
    let { clientWidth } = element;
    const observer = new ResizeObserver(() => {
      if (element.clientWidth === clientWidth) return;
      shrinkToFit(element, size, minimumFontScale);
      clientWidth = element.clientWidth;
    });
    observer.observe(element);
    return () => observer.disconnect();
  }, [props.children, fontWeight, numberOfLines, size, minimumFontScale]);
  const attach = useCallback(
    (element: TvElement | null) => {
      elementRef.current = element as HTMLElement | null;
      setRef(ref, element);
    },
    [ref],
  );
  return <BaseText {...props} ref={attach} numberOfLines={numberOfLines} style={style} />;
}
