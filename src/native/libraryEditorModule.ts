import { nativeModule } from './nativeModules';
import type { Off } from './off';

/** A request of a browser on the home network, as it came. */
export interface EditorRequest {
  serverId: string;
  /** New for each request. */
  requestId: string;
  method: string;
  /** With the query, if any. */
  path: string;
  headers: Record<string, string>;
  body?: string;
}

export interface EditorReply {
  serverId: string;
  requestId: string;
  status: number;
  headers: Record<string, string>;
  body: string;
}

export type LibraryEditorEvent =
  | { name: 'onLibraryEditorRequest'; request: EditorRequest }
  /** For every stop, asked for or not; it may come before `start` completes. */
  | { name: 'onLibraryEditorStopped'; serverId: string };

/** A server on the home network, for a page that people open on another device. */
export interface LibraryEditorModule {
  /** Rejects when this device has no address that only the home network can reach. */
  start(): Promise<{ serverId: string; baseUrl: string }>;
  /** Only a request that is claimed may be answered. */
  claimRequest(serverId: string, requestId: string): Promise<boolean>;
  /** `null` leaves the browser without an answer. */
  respond(serverId: string, requestId: string, reply: EditorReply | null): Promise<void>;
  stop(serverId: string): Promise<void>;
  subscribe(run: (event: LibraryEditorEvent) => void): Off;
}

export const libraryEditorModule = nativeModule('libraryEditorModule', () => null);
