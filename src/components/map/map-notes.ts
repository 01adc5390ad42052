/*
 * Builds the note on a map: the tile credit, as a link if one is asked for and a page is set, or
 * the words that maps are offline.
 */
import './map-ground.css';
import { buildSettings } from '../../core/build-settings.ts';
import { text } from '../../core/texts.ts';

/** What stands written on a map: that it has no tiles, or whose tiles they are. */
export function createMapNote(hasTiles: boolean, hasLink = false): HTMLElement {
  const { tileCredit, tileCreditPage } = buildSettings;
  const note = document.createElement('div');
  note.className = hasTiles ? 'mapCredit' : 'mapsOffline';
  const credit = hasLink && tileCreditPage ? createLink(tileCredit, tileCreditPage) : tileCredit;
  note.append(hasTiles ? credit : text('map.offline', undefined, 'Maps offline'));
  // With tiles but no credit text there is nothing to say, so the note stays hidden.
  note.hidden = note.textContent === '';
  return note;
}

function createLink(label: string, address: string): HTMLElement {
  const link = document.createElement('a');
  link.href = address;
  link.target = '_blank';
  link.rel = 'noopener noreferrer';
  link.textContent = label;
  return link;
}
