/*
 * Computes one common scale for three faces, their hands and a mouth, and answers them as pieces
 * without putting them on the stage. The caller inserts them and can use the returned widths to
 * line up other pieces. Its texts of fixed height have to be on the stage before, since the scale
 * depends on the height they leave.
 */
import type { Piece, Stage, Styles } from '../stage.ts';

/** Heights and widths of the pictures, so that all three have the same scale. */
const HEIGHT = 640;
const WIDE = 414;
const NARROW = 186;
const HAND = 150;
const SMILE = 57;

interface Names {
  she: string;
  him: string;
  he: string;
}

export interface Friends {
  pieces: Piece[];
  /** Their widths, for what stands below them. */
  wide: number;
  narrow: number;
  height: number;
}

/** Anna, Tom and Ben side by side, each with a hand to wave. */
export function drawFriends(
  stage: Stage,
  names: Names,
  room: { maxHeight: number; share: number },
  styles: { she?: Styles } = {},
): Friends {
  // The total width is 2 * 414 + 186 = 1014, so that the whole row fits. With a `maxHeight` of 200
  // as the tightest limit the scale is 200 / 640 = 0.3125, which makes `wide` 129.375 and `narrow`
  // 58.125.
  const { height, width: wide } = stage.getHeightRatio({
    width: WIDE,
    height: HEIGHT,
    totalWidth: 2 * WIDE + NARROW,
    ...room,
  });
  const scale = height / HEIGHT;
  const narrow = NARROW * scale;
  // A hand is a child of its face, so it moves along when the face does.
  const hand = (name: string, top: string, left: string): Piece => ({
    cls: `${name} anim hand winkywinky`,
    picture: 'intro_hand.png',
    size: { width: HAND * scale, height: HAND * scale },
    style: { top, left },
  });
  return {
    wide,
    narrow,
    height,
    pieces: [
      {
        cls: `${names.she} anim friend`,
        picture: 'intro_face_she.png',
        size: { width: wide, height },
        style: styles.she,
        items: [hand('handLeft', '48%', '-3%')],
      },
      {
        cls: `${names.him} anim friend`,
        picture: 'intro_face_him.png',
        size: { width: narrow, height },
        items: [
          {
            cls: 'p10 anim smile',
            picture: 'intro_face_him_smile.png',
            size: { width: narrow, height: SMILE * scale },
            style: { top: '62%', opacity: '1' },
          },
          hand('handMiddle', '53%', '-48%'),
        ],
      },
      {
        cls: `${names.he} anim friend`,
        picture: 'intro_face_he.png',
        size: { width: wide, height },
        items: [hand('handRight', '53%', '-12%')],
      },
    ],
  };
}
