import './map-ground.css';
import { buildSettings } from '../../core/build-settings.ts';
import { text } from '../../core/texts.ts';

/** What stands written on a map: that it has no tiles, or whose tiles they are. */
export function createMapNote(hasTiles: boolean): HTMLElement {
  const note = document.createElement('div');
  note.className = hasTiles ? 'mapCredit' : 'mapsOffline';
  note.textContent = hasTiles ? buildSettings.tileCredit : text('map.offline', undefined, 'Maps Offline');
  note.hidden = note.textContent === '';
  return note;
}
