import { memo, useMemo, useState } from 'react';
import { Image, type ImageProps, imageAddress } from '../../ui/ui';
import { holdsUnfitPicture } from './holdsUnfitPicture';

export interface AppImageProps extends ImageProps {
  /** An address as providers give it; `source` goes before it. */
  uri?: string | null;
  /** Shown while the picture loads, unless `placeholder` is given, and in place of one that cannot be loaded. */
  fallbackSource?: ImageProps['source'];
}

/** The one view for logos, posters and artwork. */
export const AppImage = memo(function AppImage(given: AppImageProps) {
  const { uri, fallbackSource, placeholder = fallbackSource, ...props } = given;
  const isUnfit = useMemo(() => !!uri && holdsUnfitPicture(uri), [uri]);
  const source = props.source ?? (isUnfit ? null : uri);
  const key = imageAddress(source);
  const [failedKey, setFailedKey] = useState('');
  // A picture that comes back later gets another chance.
  if (failedKey && failedKey !== key) setFailedKey('');
  const shown = key && key !== failedKey ? source : (fallbackSource ?? source);
  const isRemote = /^https?:/i.test(imageAddress(shown));
  return (
    <Image
      cachePolicy={isRemote ? 'memory-disk' : 'disk'}
      placeholder={placeholder}
      recyclingKey={key}
      {...props}
      source={shown}
      onError={(error) => {
        if (fallbackSource) setFailedKey(key);
        props.onError?.(error);
      }}
    />
  );
});
