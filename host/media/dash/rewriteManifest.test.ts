/*
 * Runs whole manifests through rewriteManifest and compares the complete text that comes out, so
 * what must stay untouched counts as much as what must change. The first test covers a well-formed
 * document with addresses on several levels, the second one that breaks off in the middle of a tag
 * and two very long ones that never close what they open.
 */
import { expect, test } from 'vitest';
import { readManifest } from './readManifest';
import { rewriteManifest } from './rewriteManifest';

const HOME = new URL('https://tv.test/films/7/film.mpd?token=1');
/**
 * Brackets around the folder show in the expected text where each address was split: inside them
 * is what was given to be renamed, behind them what was appended unchanged.
 */
const rewrite = (manifest: string) => rewriteManifest(manifest, HOME, ({ href }) => `/media/[${href}]/`);

test('a manifest leads to the relay alone, and its templates still work', () => {
  const manifest = `<?xml version="1.0"?>
<!-- <BaseURL>https://old.test/</BaseURL> -->
<MPD xmlns="urn:mpeg:dash:schema:mpd:2011" type="dynamic"><Location>/now.mpd?a=1&amp;b=2</Location>
<Period><BaseURL>https://cdn.test/a/b/</BaseURL><BaseURL>https://other.test/a/b/</BaseURL>
<AdaptationSet><SegmentTemplate media="$RepresentationID$/$Number%05d$.m4s" initialization='../init-$RepresentationID$.mp4'/>
<Representation id="1"/><Representation id="2"><BaseURL>two/</BaseURL><SegmentTemplate media="//third.test/x/$Time$/p.m4s?t=$Number$"/></Representation>
</AdaptationSet></Period>
<UTCTiming schemeIdUri="urn:mpeg:dash:utc:http-iso:2014" value="http://time.test/now?iso"/>
<UTCTiming schemeIdUri="urn:mpeg:dash:utc:direct:2014" value="2026-01-01T00:00:00Z"/>
</MPD>`;
  expect(rewrite(manifest)).toBe(`<?xml version="1.0"?>
<!-- <BaseURL>https://old.test/</BaseURL> -->
<MPD xmlns="urn:mpeg:dash:schema:mpd:2011" type="dynamic"><Location>/media/[https://tv.test/]/now.mpd?a=1&#38;b=2</Location>
<BaseURL>/media/[https://tv.test/films/7/]/</BaseURL><Period><BaseURL>/media/[https://cdn.test/a/b/]/</BaseURL><BaseURL>/media/[https://other.test/a/b/]/</BaseURL>
<AdaptationSet><SegmentTemplate media="$RepresentationID$/$Number%05d$.m4s" initialization="/media/[https://cdn.test/a/]/init-$RepresentationID$.mp4"/>
<Representation id="1"/><Representation id="2"><BaseURL>two/</BaseURL><SegmentTemplate media="/media/[https://third.test/x/]/$Time$/p.m4s?t=$Number$"/></Representation>
</AdaptationSet></Period>
<UTCTiming schemeIdUri="urn:mpeg:dash:utc:http-iso:2014" value="/media/[http://time.test/]/now?iso"/>
<UTCTiming schemeIdUri="urn:mpeg:dash:utc:direct:2014" value="2026-01-01T00:00:00Z"/>
</MPD>`);
});

test('other schemes lead nowhere, and a broken document ends where it breaks', () => {
  const own =
    '<MPD><BaseURL>media/</BaseURL><Period><SegmentList><SegmentURL media="file:///etc/passwd"/></SegmentList>';
  expect(rewrite(`${own}<BaseURL "`)).toBe(
    own
      .replace('media/', '/media/[https://tv.test/films/7/media/]/')
      .replace('file:///etc/passwd', 'about:blank'),
  );
  const start = performance.now();
  // The second part opens Period after Period, each with a relative address that would lengthen
  // the base of the next one; rewriteManifest has to give up on the depth instead of following.
  for (const part of ['<a "', '<Period><BaseURL>a/</BaseURL>']) {
    const hostile = `<MPD ${part.repeat(500_000)}`;
    expect(readManifest(hostile)).toBeNull();
    rewrite(hostile);
  }
  expect(performance.now() - start).toBeLessThan(10_000);
});
