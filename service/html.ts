/** Text as it may stand in the markup of a page or a picture, in an attribute as well. */
export function escapeMarkup(text: string): string {
  return text.replace(/[&<>"']/g, (character) => `&#${character.charCodeAt(0)};`);
}
