import type { JsonObject } from '../jsonObject';

export interface StalkerSession {
  endpoint: string;
  token: string;
  /** What the portal says of this device. */
  profile: JsonObject;
}

export interface DeviceSessions {
  latest?: StalkerSession;
  /** The sign-in that is under way. */
  next?: Promise<StalkerSession>;
}

/**
 * By portal and device. Many portals keep one session for a device: each sign-in ends the one before, with which another
 * part of the app may still be at work.
 */
const sessionsOfDevices = new Map<string, DeviceSessions>();
let onSignIn = (_key: string, _session: StalkerSession) => {};

export function sessionsOf(key: string): DeviceSessions {
  const sessions = sessionsOfDevices.get(key) ?? {};
  sessionsOfDevices.set(key, sessions);
  return sessions;
}

export function rememberSignIn(key: string, session: StalkerSession): void {
  sessionsOf(key).latest = session;
  onSignIn(key, session);
}

/** A script beside the page asks the same portals: each tells the other of its sign-ins. */
export function followSignIns(listener: typeof onSignIn): void {
  onSignIn = listener;
}

/** Somebody else has signed in. */
export function takeOverSession(key: string, session: StalkerSession): void {
  sessionsOf(key).latest = session;
}

export function latestSessions(): [key: string, session: StalkerSession][] {
  return [...sessionsOfDevices].flatMap(([key, { latest }]) => (latest ? [[key, latest]] : []));
}
