/*
 * Turns whatever a provider gave as a trailer into a button that opens it outside the app, or into
 * nothing when no address can be made of it.
 */
import { useTranslation } from 'react-i18next';
import { isAppleTV } from '../../core/device/runtimePlatform';
import { addressOpener } from '../../native/addressOpener';
import { openUrl } from '../../native/openUrl';
import { normalizeYoutubeTrailerUrl } from '../../providers/series/normalizeYoutubeTrailerUrl';
import { FocusableButton } from '../../tv/kit';
import { showAlert } from '../../ui/ui';

/** Opens the trailer outside the app; there is none without one. */
export function TrailerButton({ trailerUrl }: { trailerUrl: unknown }) {
  const { t } = useTranslation();
  // The value is unknown, so it has to pass through here before use; a falsy result hides the
  // button instead of leaving one that does nothing.
  const url = normalizeYoutubeTrailerUrl(trailerUrl);
  if (!url) return null;
  const openTrailer = () => {
    // There is no browser on an Apple TV.
    const opening = isAppleTV ? addressOpener.open(url.replace('https:', 'youtube:')) : openUrl(url);
    // Both ways of opening return a promise, so one handler serves them. The alert names the
    // address as normalized, not the youtube: form tried on an Apple TV.
    opening.catch(() =>
      showAlert(t('media.trailerUnavailableTitle'), t('media.trailerUnavailable', { url })),
    );
  };
  return (
    <FocusableButton
      accessibilityHint={t('media.trailerHint')}
      label={t('media.watchTrailer')}
      onPress={openTrailer}
      variant="ghost"
    />
  );
}
