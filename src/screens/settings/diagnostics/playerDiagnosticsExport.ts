import { logger } from '../../../core/logging/logger';
import { fileStore } from '../../../native/fileStore';
import { httpClient } from '../../../native/httpClient';
import { PLAYER_DIAGNOSTICS_UPLOAD_URL } from '../website';
import { buildPlayerDiagnosticsPayload } from './buildPlayerDiagnosticsPayload';
import { getPlaybackObservations } from './playbackObservationStore';
import { getPlayerDiagnosticsClientContext } from './playerDiagnosticsClientContext';

const FILE_NAME = 'player-diagnostics-v1.json';
const ANSWER_MS = 30_000;

type DiagnosticsAction = 'export' | 'submit';

export type DiagnosticsExport =
  | { ok: true; fileUri: string; observationCount: number; shared: boolean }
  | { ok: false; error: 'export-failed' };

export type DiagnosticsUpload =
  | { ok: true; reportId: string; observationCount: number }
  | { ok: false; error: 'server-rejected' | 'submit-failed' };

/** A television has nowhere to put a file. */
export const getPlayerDiagnosticsActions = ({ isTV }: { isTV: boolean }): DiagnosticsAction[] =>
  isTV ? ['submit'] : ['export', 'submit'];

async function writeReport(generatedAt: number) {
  const observations = await getPlaybackObservations();
  const client = getPlayerDiagnosticsClientContext();
  const payload = buildPlayerDiagnosticsPayload(observations, generatedAt, client);
  return { text: JSON.stringify(payload, null, 2), observationCount: observations.length };
}

/** To a file, and on to whatever the person shares it with. */
export async function exportPlayerDiagnostics(generatedAt = Date.now()): Promise<DiagnosticsExport> {
  try {
    const directory = await fileStore.cacheDirectory();
    if (directory === null) return { ok: false, error: 'export-failed' };
    const { text, observationCount } = await writeReport(generatedAt);
    const fileUri = directory + FILE_NAME;
    await fileStore.writeText(fileUri, text);
    return { ok: true, fileUri, observationCount, shared: await shareFile(fileUri) };
  } catch (error) {
    logger.warn('[playerDiagnosticsExport] Failed to export player diagnostics', error);
    return { ok: false, error: 'export-failed' };
  }
}

async function shareFile(uri: string): Promise<boolean> {
  try {
    const { share } = await import('../../../native/share');
    if (!(await share.isAvailable())) return false;
    await share.shareFile(uri);
    return true;
  } catch {
    // Also when the person closes the sheet: the file is there all the same.
    return false;
  }
}

interface UploadOptions {
  generatedAt?: number;
  endpoint?: string | null;
}

export async function submitPlayerDiagnostics({
  generatedAt = Date.now(),
  endpoint = PLAYER_DIAGNOSTICS_UPLOAD_URL,
}: UploadOptions = {}): Promise<DiagnosticsUpload> {
  if (!endpoint) return { ok: false, error: 'submit-failed' };
  try {
    const { text, observationCount } = await writeReport(generatedAt);
    const reply = await httpClient.request(endpoint, {
      method: 'POST',
      headers: { accept: 'application/json', 'content-type': 'application/json' },
      body: text,
      signal: AbortSignal.timeout(ANSWER_MS),
    });
    const answer = (await reply.json()) as { reportId?: unknown } | null;
    const reportId = String(answer?.reportId ?? '');
    if (!reply.ok || !reportId) return { ok: false, error: 'server-rejected' };
    return { ok: true, reportId, observationCount };
  } catch (error) {
    logger.warn('[playerDiagnosticsExport] Failed to submit player diagnostics', error);
    return { ok: false, error: 'submit-failed' };
  }
}
