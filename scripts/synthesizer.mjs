// Makes waves out of numbers, one channel of samples between -1 and 1.
export const RATE = 44_100;

/** Sounds that begin at different moments, in seconds, as one. */
export function mix(...parts) {
  const length = Math.max(...parts.map(([at, samples]) => Math.round(at * RATE) + samples.length));
  const sum = new Float64Array(length);
  for (const [at, samples] of parts) {
    const first = Math.round(at * RATE);
    for (let i = 0; i < samples.length; i++) sum[first + i] += samples[i];
  }
  return sum;
}

/** Each sample is asked for its moment: in seconds, and as a share of the whole. */
function sample(seconds, wave) {
  const count = Math.ceil(seconds * RATE);
  return Float64Array.from({ length: count }, (_, i) => wave(i / RATE, i / count));
}

/**
 * Notes like those of a small wooden bar: a soft start, a fifth of an overtone that is gone first. Each has when it
 * starts and how long it rings, in seconds, its pitch in hertz and its loudness from 0 to 1.
 */
export function play(notes) {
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

/** A tone that slides from one pitch to another. `overtones`: how loud each of them is. */
export function slide({ seconds, from, to, loud, tremble = 0, overtones = [1], fade = 0.3 }) {
  let phase = 0;
  return sample(seconds, (time, share) => {
    const pitch = from * (to / from) ** share * (1 + tremble * Math.sin(2 * Math.PI * 7 * time));
    phase += (2 * Math.PI * pitch) / RATE;
    const wave = overtones.reduce((sum, level, i) => sum + level * Math.sin((i + 1) * phase), 0);
    return loud * soft(share, seconds, fade) * wave;
  });
}

/** Air: the smaller `dull`, the darker. */
export function hiss({ seconds, loud, dull, fade = 0.3 }) {
  const random = makeRandom();
  let last = 0;
  return sample(seconds, (_, share) => {
    last += dull * (random() * 2 - 1 - last);
    return loud * soft(share, seconds, fade) * last;
  });
}

/**
 * A voice that sings vowels. `mouth` says when it has which shape: three resonances in hertz, and how loud it is. Pitch
 * and mouth go over from one to the next.
 */
export function sing({ seconds, pitches, mouth, loud }) {
  let phase = 0;
  return sample(seconds, (time, share) => {
    const pitch = between(pitches, share) * (1 + 0.012 * Math.sin(2 * Math.PI * 5.5 * time));
    phase += (2 * Math.PI * pitch) / RATE;
    const shape = [0, 1, 2, 3].map((i) =>
      between(
        mouth.map((values) => values[i]),
        share,
      ),
    );
    let wave = 0;
    for (let n = 1; n * pitch < 4000; n++) {
      const gain = shape.slice(0, 3).reduce((sum, resonance, i) => {
        const width = 70 + 50 * i;
        return sum + 1 / (1 + ((n * pitch - resonance) / width) ** 2) / (i + 1);
      }, 0.02);
      wave += (gain / Math.sqrt(n)) * Math.sin(n * phase);
    }
    return loud * shape[3] * soft(share, seconds, 0.2) * wave;
  });
}

/** The value at a share of the way through a list. */
function between(values, share) {
  const place = share * (values.length - 1);
  const index = Math.min(Math.floor(place), values.length - 2);
  return values[index] + (values[index + 1] - values[index]) * (place - index);
}

/** Nothing begins or ends with a click. `fade`: the share of the time in which it goes. */
const soft = (share, seconds, fade) => Math.min(1, (share * seconds) / 0.008, (1 - share) / fade);

/** The same numbers each time, so that the files stay what they are. */
export function makeRandom() {
  let state = 7;
  return () => {
    state = (state * 48_271) % 2_147_483_647;
    return state / 2_147_483_647;
  };
}

/** One channel of 16 bits. */
export function wav(samples) {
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
  samples.forEach((value, i) => {
    file.writeInt16LE(Math.round(Math.max(-1, Math.min(1, value)) * 32_767), 44 + i * 2);
  });
  return file;
}
