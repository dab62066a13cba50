import { clock } from '../../native/clock';
import type { JsonObject } from '../jsonObject';

export interface StalkerSession {
  endpoint: string;
  token: string;
  /** What the portal says of this device. */
  profile: JsonObject;
}

export interface DeviceSessions {
  /** It holds until the portal refuses it. */
  latest?: StalkerSession;
  /** The sign-in that is under way. */
  next?: Promise<StalkerSession>;
  /** Wait for the next session, whoever brings it. */
  waiting: Set<() => void>;
}

interface OtherScript {
  tell(key: string, session: StalkerSession): void;
  /**
   * How long its news are waited for after a refusal. Both are refused at the same moment: one must be more patient than
   * the other, or both would sign in and end each other's session.
   */
  patienceMs: number;
}

/**
 * By portal and device. Many portals keep one session for a device: each sign-in ends the one before, with which another
 * part of the app may still be at work.
 */
const sessionsOfDevices = new Map<string, DeviceSessions>();
let other: OtherScript | undefined;

export function sessionsOf(key: string): DeviceSessions {
  const sessions = sessionsOfDevices.get(key) ?? { waiting: new Set() };
  sessionsOfDevices.set(key, sessions);
  return sessions;
}

export function rememberSignIn(key: string, session: StalkerSession): void {
  takeOverSession(key, session);
  other?.tell(key, session);
}

/** A script beside the page asks the same portals: each tells the other of its sign-ins, for as long as both run. */
export function shareSignIns(script: OtherScript | undefined): void {
  other = script;
}

/** Somebody else has signed in. */
export function takeOverSession(key: string, session: StalkerSession): void {
  const sessions = sessionsOf(key);
  sessions.latest = session;
  for (const goOn of [...sessions.waiting]) goOn();
}

/** Completes with the next session of the device, or when the time is over. */
export async function waitForSession(
  { waiting }: DeviceSessions,
  ms: number,
  signal?: AbortSignal,
): Promise<void> {
  if (signal?.aborted) return;
  await new Promise<void>((resolve) => {
    const goOn = () => {
      stopTimer();
      waiting.delete(goOn);
      signal?.removeEventListener('abort', goOn);
      resolve();
    };
    const stopTimer = clock.setTimer(goOn, ms);
    waiting.add(goOn);
    signal?.addEventListener('abort', goOn);
  });
}

/** The other script may be signing in this very moment. */
export async function waitForOtherSignIn(sessions: DeviceSessions, signal?: AbortSignal): Promise<void> {
  if (other) await waitForSession(sessions, other.patienceMs, signal);
}

export function latestSessions(): [key: string, session: StalkerSession][] {
  return [...sessionsOfDevices].flatMap(([key, { latest }]) => (latest ? [[key, latest]] : []));
}
