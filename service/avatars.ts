import type { FastifyInstance } from 'fastify';
import { escapeMarkup } from './html.ts';

/** The client's colours for records, which dark text can be read on. */
const COLORS = ['#da70d6', '#e9967a', '#6495ed', '#5f9ea0', '#74d061', '#ffc107'];

/** Pictures for people without one: the first letter of the name on a colour that stays the same for it. */
export function registerAvatars(app: FastifyInstance): void {
  app.get<{ Querystring: { alpha?: string } }>('/app/getAvatar', (request, reply) => {
    reply.type('image/svg+xml').header('cache-control', 'public, max-age=31536000, immutable');
    return drawAvatar(readLetter(request.query.alpha ?? ''));
  });
}

/** The client sends the letter escaped as in an address, and that as Base64. */
function readLetter(alpha: string): string {
  try {
    const text = decodeURIComponent(Buffer.from(alpha.replaceAll(' ', '+'), 'base64').toString());
    const [first] = new Intl.Segmenter().segment(text);
    return first && first.segment.length <= 20 ? first.segment.toUpperCase() : '';
  } catch {
    return '';
  }
}

function drawAvatar(letter: string): string {
  const color = COLORS[(letter.codePointAt(0) ?? 0) % COLORS.length];
  const font = 'font-family="-apple-system, Segoe UI, Roboto, Helvetica Neue, Arial, sans-serif" font-weight="600"';
  return [
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 240 240" width="240" height="240">',
    `<rect width="240" height="240" fill="${color}"/>`,
    `<text x="120" y="160" font-size="112" text-anchor="middle" fill="#1f1f24" ${font}>${escapeMarkup(letter)}</text>`,
    '</svg>',
  ].join('');
}
