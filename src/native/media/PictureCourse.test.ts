import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PictureWork } from '../playerKit/pictureWork';
import { Computer } from './Computer';
import { PictureCourse } from './PictureCourse';

vi.stubGlobal('MediaError', { MEDIA_ERR_DECODE: 3 });

const twoFields = { codec: 'h264', isInterlaced: true };
const whole = { codec: 'h264', isInterlaced: false };
const mpeg2 = { codec: 'mpeg2video', isInterlaced: true };
const uhd = { codec: 'hevc', isInterlaced: false, width: 3840, height: 2160 };

let computer: Computer;
let element: EventTarget & { getVideoPlaybackQuality(): { totalVideoFrames: number } };
let shown: number;
let isWaiting: boolean;
beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  computer = new Computer();
  shown = 1000;
  isWaiting = false;
  const getVideoPlaybackQuality = () => ({ totalVideoFrames: shown });
  element = Object.assign(new EventTarget(), { getVideoPlaybackQuality });
});
afterEach(() => void vi.useRealTimers());

const video = () => element as unknown as HTMLVideoElement;

async function stop(times: number): Promise<void> {
  for (let time = 0; time < times; time++) {
    element.dispatchEvent(new Event('playing'));
    element.dispatchEvent(new Event('waiting'));
    await vi.advanceTimersByTimeAsync(1000);
  }
}

/** What is made of a picture, step by step, on a computer that is too weak for all of it. */
async function giveWay(course: PictureCourse, picture: typeof whole): Promise<PictureWork[]> {
  const steps = [course.workOn(picture)];
  for (let hasChanged = true; hasChanged; ) {
    hasChanged = false;
    const watch = course.watch(
      video(),
      picture,
      async () => isWaiting,
      () => {
        hasChanged = true;
      },
    );
    await stop(2);
    watch?.end();
    if (hasChanged) steps.push(course.workOn(picture));
  }
  return steps;
}

test('a weak computer makes less of pictures, and begins with that after two streams', async () => {
  expect(await giveWay(new PictureCourse(computer), whole)).toEqual(['copied']);
  expect(await giveWay(new PictureCourse(computer), twoFields)).toEqual(['whole', 'small', 'copied']);
  expect(await giveWay(new PictureCourse(computer), mpeg2)).toEqual(['whole', 'small']);
  expect(await giveWay(new PictureCourse(computer), twoFields)).toEqual(['copied']);
  expect(await giveWay(new PictureCourse(computer), mpeg2)).toEqual(['small']);
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(new PictureCourse(computer).workOn(twoFields)).toBe('whole');
});

test('a computer that is too weak for UHD alone makes whole pictures of all others', async () => {
  for (let stream = 0; stream < 3; stream++)
    expect(await giveWay(new PictureCourse(computer), uhd)).toEqual(['whole', 'small']);
  expect(new PictureCourse(computer).workOn(twoFields)).toBe('whole');
});

test('a computer that is too weak for all is tried again after an hour, whatever UHD has come since', async () => {
  for (let stream = 0; stream < 2; stream++) await giveWay(new PictureCourse(computer), twoFields);
  await vi.advanceTimersByTimeAsync(3_000_000);
  await giveWay(new PictureCourse(computer), uhd);
  expect(new PictureCourse(computer).workOn(twoFields)).toBe('copied');
  await vi.advanceTimersByTimeAsync(600_000);
  expect(new PictureCourse(computer).workOn(twoFields)).toBe('whole');
});

test('where the browser does not begin with the pictures of a station, small ones are the least', async () => {
  const steps = async () => {
    const course = new PictureCourse(computer);
    const before = await giveWay(course, twoFields);
    shown = 0;
    course.stumble(video(), true);
    return [...before, ...(await giveWay(course, twoFields))];
  };
  expect(await steps()).toEqual(['whole', 'small', 'copied', 'small']);
  // Another channel has less to it, and comes in time.
  const watch = new PictureCourse(computer).watch(
    video(),
    mpeg2,
    async () => false,
    () => {},
  );
  await vi.advanceTimersByTimeAsync(60_000);
  watch?.end();
  expect(await steps()).toEqual(['whole', 'small', 'copied', 'small']);
  expect(await steps()).toEqual(['copied', 'small']);
});

test('stops that the provider causes say nothing of the computer', async () => {
  isWaiting = true;
  for (let stream = 0; stream < 3; stream++)
    expect(await giveWay(new PictureCourse(computer), twoFields)).toEqual(['whole']);
});

test('what the browser stumbles over is made anew from there on', () => {
  const course = new PictureCourse(computer);
  expect([course.stumble(video(), true), course.workOn(whole)]).toEqual([0, 'whole']);
});

test('a weak computer gets the pictures behind a lost packet as they come, and is spared a second one', async () => {
  const course = new PictureCourse(computer);
  await giveWay(course, mpeg2);
  const isWeak = new PictureCourse(computer);
  // Small pictures are in time there.
  const watch = isWeak.watch(
    video(),
    twoFields,
    async () => false,
    () => {},
  );
  await stop(2);
  watch?.end();
  expect([isWeak.stumble(video(), true) > 0, isWeak.workOn(whole)]).toEqual([true, 'copied']);
  await vi.advanceTimersByTimeAsync(5000);
  expect([isWeak.stumble(video(), true), isWeak.workOn(whole)]).toEqual([0, 'small']);

  // Where those come late, too, a stop now and then is the best that people can have.
  const smallWatch = isWeak.watch(
    video(),
    whole,
    async () => false,
    () => {},
  );
  await stop(2);
  smallWatch?.end();
  expect(isWeak.workOn(whole)).toBe('copied');
  expect([isWeak.stumble(video(), true) > 0, isWeak.workOn(whole)]).toEqual([true, 'copied']);
  // Unless the browser cannot even begin.
  shown = 0;
  expect([isWeak.stumble(video(), true), isWeak.workOn(whole)]).toEqual([0, 'small']);
});
