import { useTranslation } from 'react-i18next';
import { openUrl } from '../../native/openUrl';
import { normalizeYoutubeTrailerUrl } from '../../providers/series/normalizeYoutubeTrailerUrl';
import { FocusableButton } from '../../tv/kit';
import { showAlert } from '../../ui/ui';

/** Opens the trailer outside the app; there is none without one. */
export function TrailerButton({ trailerUrl }: { trailerUrl: unknown }) {
  const { t } = useTranslation();
  const url = normalizeYoutubeTrailerUrl(trailerUrl);
  if (!url) return null;
  const openTrailer = () => {
    openUrl(url).catch(() =>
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
