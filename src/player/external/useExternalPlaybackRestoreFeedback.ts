import { useState } from 'react';
import { useNewest } from '../../tv/useNewest';

interface RestoreFeedbackInput {
  enabled: boolean;
  /** There is a place for the picture. */
  active: boolean;
  /** Of the stream that is shown; what belongs to another one is over. */
  sourceKey: string;
}

/** Whether a picture that was shown elsewhere is on its way back: from the return of the stream to the first frame. */
export function useExternalPlaybackRestoreFeedback({ enabled, active, sourceKey }: RestoreFeedbackInput) {
  const shownKey = enabled && active ? sourceKey : null;
  const newestKey = useNewest(shownKey);
  const [restore, setRestore] = useState<{ sourceKey: string } | null>(null);
  if (restore && restore.sourceKey !== shownKey) setRestore(null);

  const [feedback] = useState(() => ({
    /** The task gives false when the stream does not come back. */
    async withRestoreFeedback(task: () => Promise<boolean>): Promise<boolean> {
      const key = newestKey.current;
      if (key === null) return task();
      const started = { sourceKey: key };
      setRestore(started);
      let isRestored = false;
      try {
        isRestored = await task();
      } finally {
        if (!isRestored) setRestore((latest) => (latest === started ? null : latest));
      }
      return isRestored;
    },
    /** The first frame is there, or an error, or the stream leaves once more. */
    completeRestoreFeedback: () => setRestore(null),
  }));
  return { ...feedback, restoringInline: restore !== null && restore.sourceKey === shownKey };
}
