import { useTranslation } from 'react-i18next';
import { kindOfEntry, titleOfEntry } from '../../browse/watchedEntryTexts';
import type { ShownWatchedItem } from '../../library/collectionTypes';
import { clock } from '../../native/clock';
import { TvPreviewPanel } from '../../tv/kit';
import { getPosterUri } from '../../tv/lists/getPosterUri';
import { formatTimeAgo, progressOfEntry } from './watchedEntryLook';

/** More of the entry that has the focus. */
export function RecentPreview({ entry }: { entry?: ShownWatchedItem }) {
  const { t, i18n } = useTranslation();
  if (!entry) return <TvPreviewPanel eyebrow={t('recent')} footer={t('historyHint')} title={t('recent')} />;
  const isLive = entry.type === 'live';
  return (
    <TvPreviewPanel
      eyebrow={t(kindOfEntry(entry))}
      footer={t('tv.openDetailsHint')}
      imageResizeMode={isLive ? 'contain' : 'cover'}
      imageUri={getPosterUri(entry.icon)}
      isChannelLogo={isLive}
      meta={formatTimeAgo(entry.lastWatchedAt, clock.now(), i18n.language || 'en')}
      progress={progressOfEntry(entry)}
      providerName={entry.providerName}
      title={titleOfEntry(entry)}
    />
  );
}
