type Colour = readonly [red: number, green: number, blue: number];

const SUN: Colour = [255, 214, 150];

/** Hue in degrees, the others from 0 to 1. */
function hsl(hue: number, saturation: number, lightness: number): Colour {
  const reach = saturation * Math.min(lightness, 1 - lightness);
  const part = (offset: number) => {
    const place = (offset + hue / 30) % 12;
    return Math.round(255 * (lightness - reach * Math.max(-1, Math.min(place - 3, 9 - place, 1))));
  };
  return [part(0), part(8), part(4)];
}

/** Hills under an evening sky, as an image that ffmpeg reads (PPM). */
export function drawLandscape(width: number, height: number, hue: number): Buffer {
  const farHills = hsl(hue, 0.4, 0.17);
  const nearHills = hsl(hue, 0.45, 0.1);
  const sky = Array.from({ length: height }, (_, y) =>
    hsl(hue + (30 * y) / height, 0.5, 0.55 - (0.4 * y) / height),
  );
  const header = Buffer.from(`P6 ${width} ${height} 255\n`);
  const dots = Buffer.alloc(width * height * 3);
  for (let x = 0; x < width; x += 1) {
    const place = x / width;
    const farTop = height * (0.62 + 0.05 * Math.sin(place * 7 + hue) + 0.03 * Math.sin(place * 17));
    const nearTop = height * (0.76 + 0.06 * Math.sin(place * 5 + 3 * hue) + 0.02 * Math.sin(place * 13));
    for (let y = 0; y < height; y += 1) {
      const [red, green, blue] = y > nearTop ? nearHills : y > farTop ? farHills : sky[y]!;
      const at = (y * width + x) * 3;
      dots[at] = red;
      dots[at + 1] = green;
      dots[at + 2] = blue;
    }
  }
  return Buffer.concat([header, dots]);
}

/** A disc as raw RGBA. */
export function drawSun(size: number): Buffer {
  const dots = Buffer.alloc(size * size * 4);
  for (let at = 0; at < size * size; at += 1) {
    const distance = Math.hypot((at % size) - (size - 1) / 2, Math.floor(at / size) - (size - 1) / 2);
    dots.set([...SUN, Math.max(0, Math.min(1, size / 2 - distance)) * 255], at * 4);
  }
  return dots;
}
