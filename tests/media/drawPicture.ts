import { drawLandscape, drawSun } from './landscape';
import { drawStrip, markOf, STRIP_BLOCKS, STRIP_SHARE } from './pictureStrip';

export interface Picture {
  title: string;
  /** A smaller line below the title. */
  caption?: string;
  height?: 180 | 360 | 540 | 576 | 1080;
  /** Shows the seconds of a minute alone. */
  isLive?: boolean;
  /** A white bar runs over the lower half, as fast as things do in sport. */
  hasBar?: boolean;
}

/** The bar, as shares of the picture's width and height. It crosses the picture in so many seconds. */
export const BAR = { width: 1 / 8, top: 0.6, height: 0.1, seconds: 2 };

export interface DrawnPicture {
  inputs: Record<string, string | Uint8Array>;
  /** Opens the first three inputs of ffmpeg. */
  arguments: string[];
  /** Ends in the label [picture]. */
  filter: string;
}

const MINUTES = String.raw`%{eif\:floor(t/60)\:d}`;
const SECONDS = String.raw`\:%{eif\:mod(floor(t),60)\:d\:2}`;

/** Size and place are shares of the picture's height. */
const write = (text: string, size: number, y: number) =>
  `drawtext=font=Sans:${text}:fontsize=h*${size}:fontcolor=white:x=w/20:y=h*${y}`;

const moveBar = String.raw`overlay=x=mod(t/${BAR.seconds}\,1)*W:y=H*${BAR.top}`;

/** The sun goes over a landscape, under the title and above the time that has passed. */
export function drawPicture(picture: Picture, seconds: number, frameRate: number): DrawnPicture {
  const { title, caption = '', height = 360, isLive = false, hasBar = false } = picture;
  const width = height === 576 ? 720 : (height * 16) / 9;
  const mark = markOf(title);
  const sun = Math.round(height / 7);
  const strip = Array.from({ length: seconds }, (_, second) => drawStrip({ second, mark })).flat();
  const writing = [
    write('textfile=title.txt:expansion=none', 0.075, 0.09),
    write('textfile=caption.txt:expansion=none', 0.045, 0.19),
    write(`text='${isLive ? '' : MINUTES}${SECONDS}'`, 0.2, 0.74),
  ].join(',');
  const bar = `color=white:${width * BAR.width}x${height * BAR.height}:${frameRate}[bar]`;
  const still = (rate: number) => `loop=-1:1,settb=1/${rate},setpts=N`;
  const raw = (format: string, size: string, rate: number) => [
    ...['-f', 'rawvideo', '-pixel_format', format, '-video_size', size, '-framerate', String(rate)],
  ];
  return {
    inputs: {
      'landscape.ppm': drawLandscape(width, height, mark % 360),
      'sun.rgba': drawSun(sun),
      'strip.gray': Uint8Array.from(strip),
      'title.txt': title,
      'caption.txt': caption,
    },
    arguments: [
      ...['-i', 'landscape.ppm'],
      ...[...raw('rgba', `${sun}x${sun}`, frameRate), '-i', 'sun.rgba'],
      ...[...raw('gray', `${STRIP_BLOCKS}x1`, 1), '-i', 'strip.gray'],
    ],
    // Only the sun is drawn for each frame, the rest once a second.
    filter: [
      `[2]format=yuv420p,scale=${width}:${height * STRIP_SHARE}:flags=neighbor[strip]`,
      `[0]format=yuv420p,${still(1)}[landscape]`,
      `[landscape][strip]overlay,${writing},fps=${frameRate}[scene]`,
      `[1]format=yuva420p,${still(frameRate)}[sun]`,
      String.raw`[scene][sun]overlay=x=mod(t*W/12\,W+w)-w:y=H*0.34${hasBar ? `[sky];${bar};[sky][bar]${moveBar}` : ''},trim=duration=${seconds}[picture]`,
    ].join(';'),
  };
}
