/*
 * Checks what address or bare name a picture yields for each kind of input and size, and how the
 * temporary flag pins its folder. The expected addresses start with a slash, with the relative
 * setting switched on before the tests run.
 */
import { beforeAll, expect, test } from 'vitest';
import { App } from '../core/app.ts';
import { EMPTY_IMAGE, ImageClass } from './image.ts';

beforeAll(() => {
  App.config.serverRelativPath = true;
});

const stored = { fileName: 'a b.jpg', path: 'kvi/item/' };
const INLINE = 'data:image/png;base64,AAAA';

test.each([
  [
    'a stored picture',
    { ...stored, handlePathSize: true },
    ['/kvi/item/large/a%20b.jpg', '/kvi/item/small/a%20b.jpg', 'a b.jpg'],
  ],
  ['one in a folder without sizes', stored, ['/kvi/item/a%20b.jpg', '/kvi/item/small/a%20b.jpg', 'a b.jpg']],
  ['one that was just taken', { ...stored, source: INLINE }, [INLINE, INLINE, INLINE]],
  ['an address', 'https://korvalta.example/a.jpg', Array(3).fill('https://korvalta.example/a.jpg')],
  ['a file of the device', 'file:///dcim/a.jpg', Array(3).fill('file:///dcim/a.jpg')],
  ['nothing', undefined, Array(3).fill(EMPTY_IMAGE)],
])('%s is shown from its place', (_, input, expected) => {
  const image = ImageClass.from(input);
  expect([image.getSource(), image.getSource('small'), image.getSource(false)]).toEqual(expected);
  // An instance passes through uncopied, so a change made by one holder is seen by the others.
  expect(ImageClass.from(image)).toBe(image);
  expect(image.isEmpty()).toBe(input === undefined);
});

test('a temporary picture stays in its folder, which has no sizes', () => {
  const image = ImageClass.from('a.jpg');
  image.setTemporary(true);
  image.setPath('kvi/chatImages/');
  expect(image.getSource('small')).toBe('/kvi/temp/a.jpg');
  // Clearing the flag leaves the path alone. Only a setPath after it moves the picture, because
  // the one above was ignored while the flag was set.
  image.setTemporary(false);
  expect(image.getSource()).toBe('/kvi/temp/a.jpg');
  image.setPath('kvi/chatImages/');
  expect(image.getSource('small')).toBe('/kvi/chatImages/small/a.jpg');
});
