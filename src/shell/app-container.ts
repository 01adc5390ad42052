import { CardPanel } from '../base/cards.ts';

/** Lies over the top-level screen and takes the detail screens of a logged-in user. */
export class AppContainer extends CardPanel {
  override id = 'appContainer';
  override hidden = true;
}
