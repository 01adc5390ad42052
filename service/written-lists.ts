import { promisify } from 'node:util';
import { constants, crc32, deflateRaw } from 'node:zlib';
import { randomToken } from './secrets.ts';

/** Long lists that many people get as they are: each is written and packed once, and put into every answer. */

/** A part of an answer, which can be packed by itself. */
class Piece {
  readonly text: Buffer;
  private packed?: Promise<Buffer>;

  constructor(text: string) {
    this.text = Buffer.from(text);
  }

  /** It ends at a whole byte, so that another one can follow. */
  pack(): Promise<Buffer> {
    this.packed ??= promisify(deflateRaw)(this.text, { finishFlush: constants.Z_FULL_FLUSH });
    return this.packed;
  }
}

/** Stands for a list in the text around it. Nobody can guess it, so nothing that people enter is taken for one. */
const MARK = randomToken();
const MARKS = new RegExp(`"${MARK}\\d+"`);

/** Those of the answer that is being written. */
let lists: Piece[] | undefined;

/** The same list, for any number of answers. It must not change any more. */
export function writeOnce<Row>(list: Row[]): Row[] {
  let piece: Piece | undefined;
  const toJSON = (): unknown => {
    if (!lists) return list;
    piece ??= new Piece(JSON.stringify([...list]));
    return `${MARK}${lists.push(piece)}`;
  };
  return Object.defineProperty(list, 'toJSON', { value: toJSON });
}

/** An answer as JSON. Where such lists are in it, it comes in pieces. */
export function writeAnswer(answer: object): string | Piece[] {
  lists = [];
  try {
    const text = JSON.stringify(answer);
    const inside = lists;
    if (inside.length === 0) return text;
    return text.split(MARKS).flatMap((part, index) => [new Piece(part), ...inside.slice(index, index + 1)]);
  } finally {
    lists = undefined;
  }
}

export function joinPieces(pieces: readonly Piece[]): Buffer {
  return Buffer.concat(pieces.map(({ text }) => text));
}

const HEADER = Buffer.from('1f8b0800000000000003', 'hex');
const LAST_BLOCK = Buffer.from('0300', 'hex');

/** The pieces as one gzip file. */
export async function packPieces(pieces: readonly Piece[]): Promise<Buffer> {
  const end = Buffer.alloc(8);
  end.writeUInt32LE(pieces.reduce((sum, { text }) => crc32(text, sum), 0));
  end.writeUInt32LE(pieces.reduce((sum, { text }) => sum + text.length, 0) % 2 ** 32, 4);
  return Buffer.concat([HEADER, ...(await Promise.all(pieces.map((piece) => piece.pack()))), LAST_BLOCK, end]);
}
