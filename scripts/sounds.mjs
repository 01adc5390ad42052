// Makes the client's own sounds and writes them to public/res/snd/. Run it by hand after a change here:
// the results are kept in the repository. Needs `lame` on the path, which encodes the MP3.
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';

const FOLDER = 'public/res/snd';
const RATE = 44_100;

/** Each note: when it starts and how long it rings, in seconds, its pitch in hertz and its loudness from 0 to 1. */
const beep = [{ at: 0, rings: 0.11, pitch: 988, loud: 0.16 }];
const chime = [
  { at: 0, rings: 0.7, pitch: 784, loud: 0.2 },
  { at: 0.13, rings: 0.95, pitch: 1175, loud: 0.18 },
];

mkdirSync(FOLDER, { recursive: true });
writeFileSync(`${FOLDER}/_beep.wav`, wav(play(beep)));
execFileSync('lame', ['--quiet', '-m', 'm', '-b', '64', '-', `${FOLDER}/inAppNotification.mp3`], {
  input: wav(play(chime)),
});

/** Notes like those of a small wooden bar: a soft start, a fifth of an overtone that is gone first. */
function play(notes) {
  const length = Math.max(...notes.map(({ at, rings }) => at + rings));
  const samples = new Float64Array(Math.ceil(length * RATE));
  for (const { at, rings, pitch, loud } of notes) {
    const first = Math.round(at * RATE);
    for (let i = 0; i < rings * RATE && first + i < samples.length; i++) {
      const time = i / RATE;
      const left = 1 - time / rings;
      const start = Math.min(1, time / 0.006);
      const wave = Math.sin(2 * Math.PI * pitch * time) + 0.2 * left ** 6 * Math.sin(2 * Math.PI * 4 * pitch * time);
      samples[first + i] += loud * start * left ** 3 * wave;
    }
  }
  return samples;
}

/** One channel of 16 bits. */
function wav(samples) {
  const file = Buffer.alloc(44 + samples.length * 2);
  file.write('RIFF', 0);
  file.writeUInt32LE(file.length - 8, 4);
  file.write('WAVEfmt ', 8);
  file.writeUInt32LE(16, 16);
  file.writeUInt16LE(1, 20);
  file.writeUInt16LE(1, 22);
  file.writeUInt32LE(RATE, 24);
  file.writeUInt32LE(RATE * 2, 28);
  file.writeUInt16LE(2, 32);
  file.writeUInt16LE(16, 34);
  file.write('data', 36);
  file.writeUInt32LE(samples.length * 2, 40);
  samples.forEach((sample, i) => {
    file.writeInt16LE(Math.round(sample * 32_767), 44 + i * 2);
  });
  return file;
}
