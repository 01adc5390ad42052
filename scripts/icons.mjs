// Draws the client's pictures and those of the demonstration data: see art/README.md.
// Draws only what has changed since the last time, so that a start isn't held up.
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

const DRAWN = 'node_modules/.korvalta-pictures.json';
const GLYPHS = 'node_modules/@phosphor-icons/core/assets';
const DEMO_SIZE = 320;

const tokens = readTokens(readFileSync('src/base/tokens.css', 'utf8'));
const parts = readFileSync('art/parts.svg', 'utf8').match(/<svg[^>]*>([\s\S]*)<\/svg>/)[1];

const pictures = [...clientPictures(), ...demoPictures()];
const before = existsSync(DRAWN) ? JSON.parse(readFileSync(DRAWN, 'utf8')) : {};
const script = readFileSync('scripts/icons.mjs');
const after = Object.fromEntries(pictures.map(({ file, svg }) => [file, hash(script, svg)]));

for (const file of Object.keys(before)) if (!(file in after)) rmSync(file, { force: true });
const changed = pictures.filter(({ file }) => before[file] !== after[file] || !existsSync(file));
if (changed.length > 0) {
  const { default: sharp } = await import('sharp');
  await Promise.all(changed.map((picture) => draw(sharp, picture)));
  writeFileSync(DRAWN, JSON.stringify(after));
}

/** The table names each picture with its size in CSS pixels and what is drawn: an icon and its colour, or a drawing. */
function clientPictures() {
  const [, ...rows] = readFileSync('art/resources.tsv', 'utf8').trim().split('\n');
  return rows.map((row) => {
    const [name, size, drawing, colour] = row.split('\t');
    const [width, height = width] = size.split('x').map(Number);
    const svg = drawing.includes('.svg') ? readDrawing(`art/${drawing}`, width, height) : icon(drawing, colour, width);
    return { file: `public/res/images/${name}`, svg };
  });
}

function demoPictures() {
  const drawings = readdirSync('art/demo').filter((name) => name.endsWith('.svg'));
  return drawings.map((name) => ({
    file: `service/demo/pictures/${name.replace('.svg', '.jpg')}`,
    svg: readDrawing(`art/demo/${name}`, DEMO_SIZE, DEMO_SIZE),
  }));
}

/** A glyph in the middle of its picture, 24 px of 45; small signs are all glyph. */
function icon(drawing, colour, size) {
  const [name, weight] = drawing.split(' ');
  const source = readFileSync(`${GLYPHS}/${weight}/${name}${weight === 'regular' ? '' : `-${weight}`}.svg`, 'utf8');
  const glyph = size < 24 ? size : Math.ceil((size * 24) / 45);
  const margin = (size - glyph) / 2;
  const placed = source.replace('<svg', `<svg x="${margin}" y="${margin}" width="${glyph}" height="${glyph}"`);
  const [fill, ground] = colour === 'mask' ? ['#000'] : colour.split(' on ').map(tokens);
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" ${pixels(size, size)} viewBox="0 0 ${size} ${size}" color="${fill}">`,
    ground ? `<rect width="${size}" height="${size}" fill="${ground}"/>` : '',
    `${placed}</svg>`,
  ].join('');
}

/** A drawing of art/. "file.svg#name" shows the part of it that its `<view id="name">` frames. */
function readDrawing(path, width, height) {
  const [file, view] = path.split('#');
  let svg = readFileSync(file, 'utf8').trim();
  if (view) {
    const frame = svg.match(new RegExp(`<view id="${view}" viewBox="([^"]+)"`))?.[1];
    if (!frame) throw new Error(`${file} has no view "${view}".`);
    svg = svg.replace(/viewBox="[^"]+"/, `viewBox="${frame}"`);
  }
  if (/parts\.svg#/.test(svg)) {
    svg = svg.replace(/"[^"]*parts\.svg#/g, '"#').replace(/<svg[^>]*>/, (root) => `${root}<defs>${parts}</defs>`);
  }
  return svg.replace('<svg', `<svg ${pixels(width, height)}`);
}

async function draw(sharp, { file, svg }) {
  mkdirSync(dirname(file), { recursive: true });
  const image = sharp(Buffer.from(svg));
  if (file.endsWith('.jpg')) image.jpeg({ quality: 84, mozjpeg: true, chromaSubsampling: '4:4:4' });
  else image.png({ compressionLevel: 9, effort: 10, palette: true, quality: 100 });
  await image.toFile(file);
}

function hash(...contents) {
  return contents.reduce((sum, content) => sum.update(content), createHash('sha256')).digest('hex');
}

/** Twice the size, for sharp screens. */
function pixels(width, height) {
  return `width="${width * 2}" height="${height * 2}"`;
}

/** Answers the colour of a token as the style sheet works it out. */
function readTokens(css) {
  const values = new Map([...css.matchAll(/--kv-([\w-]+):\s*([^;]+);/g)].map(([, name, value]) => [name, value]));
  const channels = (value) => {
    const mix = value.match(/^color-mix\(in srgb, (.+) (\d+)%, (.+)\)$/);
    if (mix) {
      const [one, other] = [channels(mix[1]), channels(mix[3])];
      return one.map((channel, i) => Math.round((channel * mix[2] + other[i] * (100 - mix[2])) / 100));
    }
    const name = value.match(/^var\(--kv-([\w-]+)\)$/)?.[1];
    if (name) return channels(values.get(name));
    const hex = value.replace(/^#(.)(.)(.)$/, '#$1$1$2$2$3$3');
    return hex.match(/[0-9a-f]{2}/g).map((channel) => Number.parseInt(channel, 16));
  };
  return (name) => {
    if (!values.has(name)) throw new Error(`There is no colour --kv-${name} in the tokens.`);
    return `rgb(${channels(values.get(name)).join()})`;
  };
}
