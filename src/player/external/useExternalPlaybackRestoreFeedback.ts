import { useState } from 'react';

interface RestoreFeedbackInput {
  enabled: boolean;
  active: boolean;
  /** Names what is being restored; another one ends the indicator. */
  sourceKey: string;
}

/** Whether to show that playback is on its way back into the app: from the restore to its first frame. */
export function useExternalPlaybackRestoreFeedback({ enabled, active, sourceKey }: RestoreFeedbackInput) {
  const [pending, setPending] = useState<{ sourceKey: string } | null>(null);
  const isOn = enabled && active;
  const restoringInline = isOn && pending?.sourceKey === sourceKey;
  if (pending && !restoringInline) setPending(null);

  async function withRestoreFeedback<Result>(task: () => Promise<Result>): Promise<Result> {
    if (!isOn) return task();
    const restore = { sourceKey };
    const fail = () => setPending((latest) => (latest === restore ? null : latest));
    setPending(restore);
    try {
      const result = await task();
      if (!result) fail();
      return result;
    } catch (error) {
      fail();
      throw error;
    }
  }

  return {
    restoringInline,
    withRestoreFeedback,
    completeRestoreFeedback: () => setPending((latest) => (latest?.sourceKey === sourceKey ? null : latest)),
    resetRestoreFeedback: () => setPending(null),
  };
}
