import type { ComponentType } from 'react';
import { nativeModule } from './nativeModules';

export interface CastMedia {
  autoplay: true;
  contentUrl: string;
  contentType: string;
  streamType: 'live' | 'buffered';
  metadata: { type: 'generic'; title: string };
}

/** A receiver that people have connected to. */
export interface CastClient {
  load(media: CastMedia): Promise<void>;
}

export interface CastSender {
  /** A new object for each connection, and none while there is none. */
  useCastClient(): CastClient | null;
  /** Opens the list of receivers. */
  CastButton: ComponentType<{ tintColor: string; style?: object }>;
}

export const castSender = nativeModule('castSender', () => null);
