import type { HttpReply } from '../../native/httpClient';
import { isRecord, isText, type JsonRecord } from '../formats/jsonChecks';

/** The value of a reply. A refused request throws, with what the service says about it. */
export async function readJsonResponse(reply: HttpReply): Promise<unknown> {
  const value = parse(await reply.text());
  if (reply.ok) return value;
  throw new Error(`HTTP ${reply.status}: ${messageOf(isRecord(value) ? value : {})}`);
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return {};
  }
}

function messageOf({ error_description: description, error }: JsonRecord): string {
  const nested = isRecord(error) ? error.message : undefined;
  return [description, error, nested].find(isText) ?? 'Request failed';
}
