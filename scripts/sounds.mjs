// Makes the client's own sounds and writes them to public/res/snd/. Run it by hand after a change here:
// the results are kept in the repository. Needs `lame` on the path, which encodes the MP3.
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { hiss, makeRandom, mix, play, sing, slide, wav } from './synthesizer.mjs';
import { playTune } from './tune.mjs';

const FOLDER = 'public/res/snd';

/**
 * Stands outside the table because it is written as WAV, while the sounds in the table go through
 * the encoder.
 */
const beep = play([{ at: 0, rings: 0.11, pitch: 988, loud: 0.16 }]);

/**
 * Each key becomes the name of an MP3 file, so a new name here leaves the file of the old one
 * behind.
 */
const sounds = {
  inAppNotification: play([
    { at: 0, rings: 0.7, pitch: 784, loud: 0.2 },
    { at: 0.13, rings: 0.95, pitch: 1175, loud: 0.18 },
  ]),

  // The introduction
  blub: mix([0, slide({ seconds: 0.09, from: 260, to: 620, loud: 0.4 })], [0.1, bubble(420, 1100)]),
  bubble2: bubble(330, 700),
  intro_bomb: slide({ seconds: 1, from: 2100, to: 420, loud: 0.2, tremble: 0.008, fade: 0.08 }),
  intro_cash: playCoins(),
  intro_shrink: slide({ seconds: 1.5, from: 900, to: 170, loud: 0.22, tremble: 0.04, overtones: [1, 0, 0.12] }),
  intro_car_in: mix(
    [0, slide({ seconds: 0.95, from: 95, to: 48, loud: 0.16, tremble: 0.03, overtones: [1, 0.9, 0.6, 0.5, 0.3, 0.2] })],
    [0, hiss({ seconds: 0.9, loud: 0.25, dull: 0.08 })],
    [0.66, slide({ seconds: 0.32, from: 1500, to: 1180, loud: 0.05, tremble: 0.01, overtones: [1, 0.5, 0.4] })],
  ),
  intro_carhorn: mix([0, honk([392, 494], 0.16)], [0.24, honk([392, 494], 0.34)]),
  tuuttuut: mix([0, honk([523, 659], 0.16)], [0.22, honk([659, 784, 1047], 0.4)]),
  intro_hello3: sayHello([125, 165, 150, 112]),
  intro_hello_she: sayHello([235, 320, 290, 215], 1.15, 0.5),
  intro_hello_he: sayHello([105, 130, 142, 92], 0.94),
  intro_bye: sing({
    seconds: 0.8,
    pitches: [150, 175, 140, 105],
    mouth: [
      [300, 900, 2300, 0.2],
      [760, 1250, 2500, 1],
      [720, 1300, 2500, 1],
      [480, 1800, 2600, 0.9],
      [300, 2200, 2900, 0.6],
    ],
    loud: 0.3,
  }),
  intro_music_short: playTune(),
};

mkdirSync(FOLDER, { recursive: true });
writeFileSync(`${FOLDER}/_beep.wav`, wav(beep));
for (const [name, samples] of Object.entries(sounds)) {
  // "-" makes lame read the WAV from its standard input, so no file is needed in between. If lame
  // is missing or fails, this throws and the sounds after it aren't written.
  execFileSync('lame', ['--quiet', '-m', 'm', '-b', '64', '-', `${FOLDER}/${name}.mp3`], { input: wav(samples) });
}

/**
 * Used by the table above, which works only because function declarations are there before the
 * first line runs. The fade takes 70 % of the 0.13 seconds, about 0.09.
 */
function bubble(from, to) {
  return slide({ seconds: 0.13, from, to, loud: 0.35, fade: 0.7 });
}

/**
 * Each pitch stays where it is, as `from` and `to` are equal. The tones begin together and are
 * added up, so a chord of three is louder than one of two.
 */
function honk(pitches, seconds) {
  const tones = pitches.map((pitch) =>
    slide({ seconds, from: pitch, to: pitch, loud: 0.09, overtones: [1, 0.6, 0.5, 0.25, 0.2], fade: 0.15 }),
  );
  return mix(...tones.map((tone) => [0, tone]));
}

/** Coins fall on coins, ever fewer. */
function playCoins() {
  // Gives the same numbers at each run, so the coins fall the same way until the order of the
  // calls below changes.
  const random = makeRandom();
  // The power stretches the gaps: from about 4 ms between the first two coins to about 45 ms
  // between the last two. Dividing by 34 and not by 26 leaves the last coin about a quarter of the
  // loudness of the first.
  const notes = Array.from({ length: 26 }, (_, i) => ({
    at: 0.75 * (i / 26) ** 1.6,
    rings: 0.12 + 0.2 * random(),
    pitch: 2300 + 2600 * random(),
    loud: 0.1 * (1 - i / 34),
  }));
  // The low, short slide is the thud under the first coins.
  return mix([0, play(notes)], [0, slide({ seconds: 0.14, from: 150, to: 60, loud: 0.5, fade: 0.7 })]);
}

/** `size`: a smaller head has higher resonances. */
function sayHello(pitches, size = 1, seconds = 0.7) {
  // The six shapes are spread evenly over the voice, whatever its length: at 0.65 seconds it takes
  // 0.13 from one to the next. `size` changes the three resonances and not the loudness: with
  // 1.15, 530 Hz becomes 609.5.
  const mouth = [
    [530, 1800, 2500, 0.5],
    [560, 1800, 2500, 1],
    [380, 1200, 2500, 0.5],
    [520, 950, 2400, 1],
    [430, 820, 2400, 0.9],
    [360, 780, 2300, 0.5],
  ].map(([first, second, third, loud]) => [first * size, second * size, third * size, loud]);
  // The voice is shorter by the 0.05 seconds that it starts later, so the whole lasts `seconds`.
  // The breath of 0.09 seconds still sounds while the voice sets in.
  const voice = sing({ seconds: seconds - 0.05, pitches, mouth, loud: 0.3 });
  return mix([0, hiss({ seconds: 0.09, loud: 0.16, dull: 0.5 })], [0.05, voice]);
}
