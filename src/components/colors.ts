/** Red, green and blue, whole numbers from 0 to 255. */
export type Rgb = readonly [red: number, green: number, blue: number];

const WHITE: Rgb = [255, 255, 255];

/**
 * Reads "#0080ff", or a computed style such as "rgb(0, 128, 255)". An unfinished "#…" is no colour yet; any other text
 * is white.
 */
export function readColor(text: string): Rgb | undefined {
  if (text.startsWith('#')) {
    const digits = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(text)?.slice(1);
    return digits && toRgb(digits.map((pair) => Number.parseInt(pair, 16)));
  }
  const channels = text.startsWith('rgb') ? text.match(/[\d.]+/g)?.map(Number) : undefined;
  return channels && channels.length >= 3 ? toRgb(channels) : WHITE;
}

/** "#0080ff" */
export function writeColor(color: Rgb): string {
  return `#${color.map((channel) => channel.toString(16).padStart(2, '0')).join('')}`;
}

/** The hue in degrees; 0 for greys. */
export function getHue([red, green, blue]: Rgb): number {
  const largest = Math.max(red, green, blue);
  const range = largest - Math.min(red, green, blue);
  if (range === 0) return 0;
  if (largest === red) return (60 * (green - blue)) / range + (green < blue ? 360 : 0);
  return largest === green ? 120 + (60 * (blue - red)) / range : 240 + (60 * (red - green)) / range;
}

/** A pure hue mixed with black (from -1 on) or with white (up to 1). */
export function mixHue(hue: number, shade = 0): Rgb {
  const black = Math.max(0, -shade);
  const white = Math.max(0, shade);
  return toRgb(
    [0, 240, 120].map((shift) => {
      const distance = Math.abs(((((hue + shift) % 360) + 360) % 360) - 180);
      const pure = Math.min(1, Math.max(0, distance / 60 - 1));
      return 255 * (pure * (1 - white - black) + white);
    }),
  );
}

/** How much black or white a colour holds: where it stands, or comes closest to standing, among the shades of its hue. */
export function getShade(color: Rgb): number {
  const black = 1 - Math.max(...color) / 255;
  const white = Math.min(...color) / 255;
  return white - black;
}

function toRgb(channels: number[]): Rgb {
  const [red = 0, green = 0, blue = 0] = channels.map((channel) => Math.min(255, Math.round(channel)));
  return [red, green, blue];
}
