import { useTranslation } from 'react-i18next';
import { useIPTVEpgLibrary } from '../state';

/** In the place of a programme: there is none, or it may still come. */
export function useNoGuideText(): string {
  const { t } = useTranslation();
  const { isGuideLoading } = useIPTVEpgLibrary();
  return t(isGuideLoading ? 'epgLoading' : 'focusPreviewNoEpg');
}
