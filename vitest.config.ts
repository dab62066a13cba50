import { availableParallelism } from 'node:os';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig, mergeConfig } from 'vitest/config';
import { findChromium } from './host/findChromium.mjs';
import { mocksInAnyFolder } from './tests/mocksInAnyFolder.ts';
import viteConfig from './vite.config.ts';

const CORES = availableParallelism();

// Tests named *.browser.test run in Chromium, all others under Node.js with the host's modules in the process.
export default mergeConfig(
  viteConfig,
  defineConfig({
    plugins: [mocksInAnyFolder()],
    optimizeDeps: {
      include: [
        'react',
        'react-dom',
        'react-dom/client',
        'react/jsx-dev-runtime',
        'react-i18next',
        'mediabunny',
        // Loaded on demand: found in the middle of a run, they would bring a second copy of React.
        'hls.js',
        'mpegts.js',
        'shaka-player/dist/shaka-player.dash.js',
      ],
    },
    test: {
      // A busy machine takes its time; what is there at once costs none of it.
      expect: { poll: { timeout: 30_000 } },
      projects: [
        {
          extends: true,
          test: {
            name: 'node',
            environment: 'node',
            include: ['{src,host,tests}/**/*.test.{ts,tsx}'],
            exclude: ['**/*.browser.test.*', '**/*.e2e.test.*', 'node_modules/**'],
            setupFiles: ['tests/patience.ts', 'tests/installHostModules.ts'],
            testTimeout: 120_000,
            hookTimeout: 120_000,
          },
        },
        {
          extends: true,
          test: {
            name: 'browser',
            include: ['src/**/*.browser.test.{ts,tsx}'],
            setupFiles: ['tests/patience.ts', 'tests/appTypeface.ts'],
            testTimeout: 60_000,
            hookTimeout: 60_000,
            // Their remote presses keys as people do, and what waits for half a second waits no longer on a busy machine.
            maxWorkers: 4,
            retry: 1,
            sequence: { groupOrder: 1 },
            browser: {
              enabled: true,
              headless: true,
              screenshotFailures: false,
              viewport: { width: 1280, height: 720 },
              provider: playwright({ launchOptions: { executablePath: findChromium() ?? undefined } }),
              instances: [{ browser: 'chromium' }],
            },
          },
        },
        {
          extends: true,
          test: {
            name: 'e2e',
            environment: 'node',
            include: ['tests/e2e/**/*.e2e.test.ts'],
            globalSetup: ['tests/e2e/buildOnce.ts'],
            // Each file has a browser, a provider and what they play: more of them at a time would only wait for each other.
            maxWorkers: CORES < 4 ? 1 : 2,
            // The tests of a file share its provider's account.
            maxConcurrency: process.env.VELMORA_VIEWERS === '1' ? 1 : Math.min(5, CORES),
            retry: 1,
            testTimeout: 300_000,
            hookTimeout: 300_000,
            // After all others: it has real timers, and people's patience.
            sequence: { groupOrder: 2 },
          },
        },
      ],
    },
  }),
);
