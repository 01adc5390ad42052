/** Text as it may stand in the markup of a page or a picture, in an attribute as well. */
export function escapeMarkup(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}

/** A page of the service itself, with markup as its content. */
export function writePage(title: string, content: string, head = ''): string {
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="viewport" content="width=device-width">
    ${head}
    <title>${escapeMarkup(title)} – Korvalta</title>
    <link rel="stylesheet" href="/outbox.css">
  </head>
  <body>
    <h1>${escapeMarkup(title)}</h1>
    ${content}
  </body>
</html>`;
}
