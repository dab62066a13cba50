import { type CSSProperties, useLayoutEffect, useRef, useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { pictureAddress } from '../../native/pictureAddress';
import { beginPicture } from './beginPicture';

/** A bundled picture is the address that its import gives. Of a list the first with an address is shown. */
export type ImageSource = string | { uri?: string } | readonly ImageSource[] | null | undefined;

export type ContentFit = 'cover' | 'contain' | 'fill' | 'none';

export interface ImageProps {
  source?: ImageSource;
  /** Shown until the picture has loaded; `null` for nothing. */
  placeholder?: ImageSource;
  contentFit?: ContentFit;
  placeholderContentFit?: ContentFit;
  contentPosition?: CSSProperties['objectPosition'];
  /** A view that is used again with another key never shows the old picture. */
  recyclingKey?: string | null;
  /** The browser and the host keep pictures in memory and on disk, whichever is asked for. */
  cachePolicy?: 'memory-disk' | 'disk' | null;
  allowDownscaling?: boolean;
  onLoad?(): void;
  onError?(error: Error): void;
  style?: StyleProp<ViewStyle>;
  accessibilityLabel?: string;
  testID?: string;
}

export function imageAddress(source: ImageSource): string {
  if (!source) return '';
  if (typeof source === 'string') return source;
  if ('uri' in source) return source.uri ?? '';
  return Array.isArray(source) ? (source.map(imageAddress).find(Boolean) ?? '') : '';
}

export function Image({ source, placeholder, contentFit = 'cover', contentPosition, ...props }: ImageProps) {
  const address = imageAddress(source);
  const key = `${props.recyclingKey ?? ''} ${address}`;
  const [loaded, setLoaded] = useState('');
  const imageRef = useRef<HTMLImageElement>(null);
  useLayoutEffect(() => {
    const image = imageRef.current;
    if (!image) return;
    const stopWaiting = beginPicture(() => {
      image.src = pictureAddress(address);
      // What the browser still holds shows with the first frame, without its placeholder before it.
      if (image.complete && image.naturalWidth > 0) setLoaded(key);
    });
    return () => {
      stopWaiting();
      queueMicrotask(() => !image.isConnected && stopLoading(image));
    };
  }, [key, address]);
  const placeholderAddress = loaded === key ? '' : imageAddress(placeholder);
  const fitted = (objectFit: ContentFit): CSSProperties => ({
    ...fill,
    objectFit,
    objectPosition: contentPosition,
  });
  const label = props.accessibilityLabel;
  return (
    <View
      accessibilityLabel={label}
      accessibilityRole={label ? 'image' : undefined}
      style={[styles.box, props.style]}
      testID={props.testID}
    >
      {placeholderAddress !== '' && (
        <img
          alt=""
          crossOrigin="use-credentials"
          draggable={false}
          src={pictureAddress(placeholderAddress)}
          style={fitted(props.placeholderContentFit ?? contentFit)}
        />
      )}
      {address !== '' && (
        <img
          key={key}
          ref={imageRef}
          alt=""
          crossOrigin="use-credentials"
          decoding="async"
          draggable={false}
          onLoad={() => {
            setLoaded(key);
            props.onLoad?.();
          }}
          onError={() => props.onError?.(new Error('The picture could not be loaded'))}
          // A broken picture would show the browser's sign for it.
          style={{ ...fitted(contentFit), visibility: loaded === key ? 'visible' : 'hidden' }}
        />
      )}
    </View>
  );
}

/**
 * The browser would load on for what is out of sight. Through a long list that is thousands of pictures, and the next
 * ones, and all else that the host is asked for, would wait behind them.
 */
function stopLoading(image: HTMLImageElement): void {
  if (!image.complete) image.removeAttribute('src');
}

const fill: CSSProperties = { position: 'absolute', inset: 0, width: '100%', height: '100%' };

const styles = StyleSheet.create({ box: { overflow: 'hidden' } });
