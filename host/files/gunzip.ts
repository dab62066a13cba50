import { Duplex } from 'node:stream';
import { createGunzip } from 'node:zlib';
import type { Gunzip } from '../../src/native/gunzip';

export const gunzip: Gunzip = () => Duplex.toWeb(createGunzip()) as ReturnType<Gunzip>;
