import { useCallback, useEffect, useState } from 'react';
import { clock } from '../../native/clock';

const NOTICE_MS = 3600;

/** A short message over the picture. The next one takes its place and has its full time. */
export function usePlayerNotice() {
  const [notice, setNotice] = useState<{ text: string } | null>(null);
  useEffect(() => (notice ? clock.setTimer(() => setNotice(null), NOTICE_MS) : undefined), [notice]);
  const showPlayerNotice = useCallback((text: string) => setNotice({ text }), []);
  return { playerNotice: notice?.text ?? null, showPlayerNotice };
}
