/// <reference types="vite/client" />

/** They are part of the built service. */
const files = import.meta.glob<string>('./pictures/*.jpg', { eager: true, query: '?inline', import: 'default' });

/** One of the drawn pictures: "boat", "person-mia". */
export function demoPicture(name: string): Buffer {
  return Buffer.from(files[`./pictures/${name}.jpg`]!.replace(/^.*?,/, ''), 'base64');
}
