import type { UpdateSource } from '../../release.mjs';

/** What the start command tells the host. */
export interface HostOptions {
  dataDirectory: string;
  /** The built page. */
  pageDirectory: string;
  /** 0 takes any free one. */
  port: number;
  device: 'tv' | 'phone';
  /** Stands for the device's locale. */
  language: string | null;
  /** The link that the app is opened with. */
  link: string | null;
  /** Without it nothing newer is offered. */
  updates?: UpdateSource | null;
}

export interface RunningHost {
  /** Where the app is, for a browser that was let in. */
  origin: string;
  /** Lets one browser in, once, and tells when it has come. */
  newAddress(onUse?: () => void): string;
  /** Hands the app a link that came with a later start. */
  openLink(link: string): void;
  close(): Promise<void>;
}

/** Exported by host/main.ts. Rejects with the system's error when the port is taken. */
export type StartHost = (options: HostOptions) => Promise<RunningHost>;
