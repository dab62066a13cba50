import type { HttpReply } from '../../native/httpClient';
import { isRecord, isText, type JsonRecord } from '../formats/jsonChecks';
import { CloudRefusal } from './CloudRefusal';

/** The value of a reply. A refused request throws, with what the service says about it. */
export async function readJsonResponse(reply: HttpReply): Promise<unknown> {
  const value = parse(await reply.text());
  if (reply.ok) return value;
  const refusal = isRecord(value) ? value : {};
  throw new CloudRefusal(reply.status, reasonOf(refusal), messageOf(refusal));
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

function reasonOf({ error }: JsonRecord): string {
  const [first] = isRecord(error) && Array.isArray(error.errors) ? error.errors : [];
  return isRecord(first) && isText(first.reason) ? first.reason : '';
}
