// The tune of the introduction. It lasts as long as the story: the calm part comes with the questions to the viewer.
import { play } from './synthesizer.mjs';

const BAR = 1.95;
/** The second of two quavers comes a little late. */
const SWING = 0.03;

const CHORDS = {
  C: ['c3', 'e4', 'g4', 'c5'],
  Dm: ['d3', 'd4', 'f4', 'a4'],
  Em: ['e3', 'e4', 'g4', 'b4'],
  F: ['f3', 'f4', 'a4', 'c5'],
  G: ['g3', 'd4', 'g4', 'b4'],
  Am: ['a3', 'e4', 'a4', 'c5'],
};

/** A bar in each line: its chord and eight quavers. */
const walk = `
  C  e5 . g5 . c6 . g5 .
  Am a5 . . g5 e5 . . .
  F  f5 . a5 . c6 . a5 .
  G  b5 . . a5 g5 . . .
  C  e5 . g5 . c6 . d6 .
  Am e6 . . c6 a5 . . .
  F  a5 . g5 . f5 . d5 .
  C  c5 . e5 . c5 . . .`;
const skip = `
  F  a5 a5 . c6 . a5 . .
  G  g5 g5 . b5 . g5 . .
  Em e5 e5 . g5 . b5 . .
  Am a5 . . . e5 . . .
  F  f5 g5 a5 . c6 . a5 .
  G  b5 a5 g5 . d6 . b5 .
  C  c6 . g5 . e5 . g5 .
  C  c6 . . . . . . .`;
const dream = `
  Am c6 . . . b5 . a5 .
  Em g5 . . . e5 . . .
  F  a5 . . . g5 . f5 .
  C  e5 . . . . . g5 .
  Dm f5 . . . a5 . d6 .
  G  b5 . . . g5 . . .
  F  a5 . g5 . f5 . e5 .
  G  d5 . . . g5 . . .`;
const end = `
  F  a5 . c6 . a5 . f5 .
  G  g5 . b5 . d6 . b5 .
  C  c6 . g5 . e5 . g5 .
  C  c6 . . . . . . .`;

export function playTune() {
  const bars = [walk, skip, walk, skip, dream, walk, skip, end].flatMap((part) => part.trim().split('\n'));
  return play(bars.flatMap((bar, index) => writeBar(bar.trim().split(/\s+/), index * BAR)));
}

function writeBar([chord, ...melody], start) {
  const [bass, ...others] = CHORDS[chord];
  const at = (quaver) => start + (quaver * BAR) / 8 + (quaver % 2) * SWING;
  return [
    ...melody.flatMap((note, i) => (note === '.' ? [] : [{ at: at(i), rings: 0.9, pitch: pitchOf(note), loud: 0.17 }])),
    ...[0, 4].map((i) => ({ at: at(i), rings: 0.8, pitch: pitchOf(bass), loud: 0.2 })),
    ...[2, 5, 6].flatMap((i) => others.map((note) => ({ at: at(i), rings: 0.35, pitch: pitchOf(note), loud: 0.05 }))),
  ];
}

/** "a4" is 440 Hz. */
function pitchOf(note) {
  const semitone = 'c d ef g a b'.indexOf(note[0]);
  return 440 * 2 ** ((semitone - 9) / 12 + Number(note[1]) - 4);
}
