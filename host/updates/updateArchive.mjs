import { createHash, createPrivateKey, createPublicKey, sign, verify } from 'node:crypto';
import { promisify } from 'node:util';
import { gunzip, gzip } from 'node:zlib';

/**
 * A newer page for installed apps of one version.
 * @typedef {object} PageUpdate
 * @property {string} runtimeVersion the page and its host must fit together
 * @property {number} createdAt in milliseconds
 * @property {Record<string, Buffer>} files by their path in the page's folder
 */

/**
 * What the server says of its newest archive. It is not signed.
 * @typedef {object} UpdateManifest
 * @property {string} runtimeVersion
 * @property {number} createdAt
 * @property {string} start digest of its "index.html", which names all other files by their content
 * @property {string} archive its address, seen from that of the manifest
 */

export const MOST_ARCHIVE_BYTES = 32 * 1024 * 1024;
const MOST_UNPACKED_BYTES = 256 * 1024 * 1024;
const SIGNATURE_BYTES = 64;

/** Leads down from the page's folder, on every system. */
const SAFE_PATH = /^(?:\w[\w-]*\/)*\w[\w-]*(?:\.[\w-]+)+$/;

/** @param {Buffer} bytes */
export const digestOf = (bytes) => createHash('sha256').update(bytes).digest('hex');

/**
 * The archive: an Ed25519 signature, and behind it the packed files that it was made for.
 * @param {PageUpdate} update
 * @param {string} privateKey as PEM
 * @returns {Promise<Buffer>}
 */
export async function packUpdate({ files, ...facts }, privateKey) {
  const texts = Object.entries(files).map(([path, bytes]) => [path, bytes.toString('base64')]);
  const packed = await promisify(gzip)(JSON.stringify({ ...facts, files: texts }));
  return Buffer.concat([sign(null, packed, createPrivateKey(privateKey)), packed]);
}

/**
 * Looks at nothing in the archive before its signature holds.
 * @param {Uint8Array} archive
 * @param {string} publicKey as SPKI in Base64
 * @returns {Promise<PageUpdate>}
 */
export async function unpackUpdate(archive, publicKey) {
  const packed = archive.subarray(SIGNATURE_BYTES);
  const key = createPublicKey({ key: Buffer.from(publicKey, 'base64'), format: 'der', type: 'spki' });
  if (!verify(null, packed, key, archive.subarray(0, SIGNATURE_BYTES)))
    throw new Error('The update is not signed by its maker');
  const text = await promisify(gunzip)(packed, { maxOutputLength: MOST_UNPACKED_BYTES });
  /** @type {Omit<PageUpdate, 'files'> & { files: [path: string, content: string][] }} */
  const { files, ...facts } = JSON.parse(text.toString());
  const unsafe = files.find(([path]) => !SAFE_PATH.test(path));
  if (unsafe) throw new Error(`The update holds a file with the name "${unsafe[0]}"`);
  return {
    ...facts,
    files: Object.fromEntries(files.map(([path, content]) => [path, Buffer.from(content, 'base64')])),
  };
}
