/// <reference types="vite/client" />
import { publicTiles } from './map-tiles.ts';

/**
 * What belongs to an installation and not to the code. Each value comes from a variable of the build; without any,
 * the client talks to the service that the page came from.
 */
export interface BuildSettings {
  /** Host and path of the service, ending in "/". Empty: the page's own host. */
  server: string;
  /** The page that "Contact us" opens. */
  contactPage: string;
  /** The service's public web address, for links that are sent to others. Empty: the page's own. */
  publicWebAddress: string;
  /** Host and path that the developer option "serverLocalhost" switches to. */
  developerServer: string;
  /** Identifies the sender of push notifications to the phone. */
  pushSenderId: string;
  /** The addresses of the preview account. */
  previewAccountEmails: string[];
  /** Without it the service's correction script is never loaded. */
  overwritesIntegrity: string;
  /** Pattern of the map's tile addresses, with {z}, {x} and {y}. Empty: a plain ground. */
  tileAddress: string;
  /** Whom the map's makers want to be named, and their page about it. */
  tileCredit: string;
  tileCreditPage: string;
  /** Another one when the client's pictures were drawn anew, so that nobody keeps the old ones. */
  pictureVersion: string;
}

const env = import.meta.env;
const previewEmail = env.VITE_PREVIEW_EMAIL ?? 'preview@korvalta.example';
// Other tiles have other makers.
const tiles =
  env.VITE_TILE_ADDRESS === undefined ? publicTiles : { address: env.VITE_TILE_ADDRESS, credit: '', creditPage: '' };

export const buildSettings: Readonly<BuildSettings> = {
  server: env.VITE_SERVER ?? '',
  contactPage: env.VITE_CONTACT_PAGE ?? 'mailto:contact@korvalta.example',
  publicWebAddress: env.VITE_PUBLIC_WEB_ADDRESS ?? '',
  developerServer: env.VITE_DEVELOPER_SERVER ?? 'localhost:4300/',
  pushSenderId: env.VITE_PUSH_SENDER_ID ?? '',
  previewAccountEmails: [previewEmail, `_${previewEmail}`],
  overwritesIntegrity: env.VITE_OVERWRITES_INTEGRITY ?? '',
  tileAddress: tiles.address,
  tileCredit: env.VITE_TILE_CREDIT ?? tiles.credit,
  tileCreditPage: env.VITE_TILE_CREDIT_PAGE ?? tiles.creditPage,
  pictureVersion: env.PICTURES ?? '',
};
