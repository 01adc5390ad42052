import { getDistanceFromLatLonInKm } from '../src/core/distance.ts';
import type { AddressPlace } from '../src/core/protocol.ts';
import { isLoopback } from './settings.ts';

/** Where the demonstration's household lives. Whoever asks from this machine counts as being there. */
const HOME: AddressPlace = { city: 'Hannover', country: 'DE', lat: 52.3731, lng: 9.7342 };

/** The networks that are kept free for examples, so that each means a place here and nobody's real address. */
const NETWORKS: [start: string, place: AddressPlace][] = [
  ['192.0.2.', { city: 'Hamburg', country: 'DE', lat: 53.5503, lng: 9.9931 }],
  ['198.51.100.', { city: 'Lyon', country: 'FR', lat: 45.7578, lng: 4.832 }],
  ['203.0.113.', { city: 'Valencia', country: 'ES', lat: 39.4699, lng: -0.3763 }],
];

/** Who lives nearer than this says that he is from there. In kilometres. */
const AROUND = 30;

export function findCity(lat: number, lng: number): string | undefined {
  const places = [HOME, ...NETWORKS.map(([, place]) => place)];
  return places.find((place) => getDistanceFromLatLonInKm(lat, lng, place.lat, place.lng) < AROUND)?.city;
}

/** Roughly where an address is. Nothing is asked of anybody else, so this is known of few. */
export function findPlace(ip: string): AddressPlace | undefined {
  return isLoopback(ip) ? HOME : NETWORKS.find(([start]) => ip.startsWith(start))?.[1];
}
