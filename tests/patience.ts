import { vi } from 'vitest';

// As long as `expect.poll` waits by the configuration: by themselves these two give up after a second, and a busy
// machine takes its time.
const PATIENCE = { timeout: 30_000 };
const { waitFor, waitUntil } = vi;
const patient = <T extends object>(options?: number | T) =>
  typeof options === 'number' ? options : { ...PATIENCE, ...options };

vi.waitFor = (check, options) => waitFor(check, patient(options));
vi.waitUntil = (check, options) => waitUntil(check, patient(options));
