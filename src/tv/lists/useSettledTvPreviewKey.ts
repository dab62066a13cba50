import { useEffect, useMemo, useState } from 'react';
import { createTvPreviewFocusScheduler } from './createTvPreviewFocusScheduler';

/** The tile that the preview beside a grid shows: the one on which focus has come to rest. */
export function useSettledTvPreviewKey() {
  const [previewKey, setPreviewKey] = useState<string | null>(null);
  const [scheduler] = useState(createTvPreviewFocusScheduler);
  useEffect(() => scheduler.dispose, [scheduler]);
  const actions = useMemo(
    () => ({
      schedulePreview: (key: string) => scheduler.schedule(key, setPreviewKey),
      cancelPendingPreview: (key?: string) => scheduler.cancel(key),
      setPreviewImmediately(key: string | null) {
        if (key !== null) return scheduler.commitImmediately(key, setPreviewKey);
        scheduler.cancel();
        setPreviewKey(null);
      },
    }),
    [scheduler],
  );
  return { previewKey, ...actions };
}
