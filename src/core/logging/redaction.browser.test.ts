import { expect, test } from 'vitest';
import { sanitizeUrl } from './redaction';

test('a browser, too, leaves the stars of a hidden address as they are', () => {
  expect(sanitizeUrl('http://anna:secret@tv.example:8080/live/anna/secret/1.ts?token=abc&page=2#top')).toBe(
    'http://***:***@***/live/***/***/1.ts?token=***&page=2#top',
  );
});
