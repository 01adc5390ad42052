import type { LatLng } from '../../core/app.ts';

type Sign = '+' | '-';

/** For developers: positions that wander about in place of the device's own. */
export const simulatedWalk = {
  /** Otherwise it stands still. */
  randomMovement: false,
  /** Of the latitude and of the longitude. */
  randomDirectons: ['+', '+'] as [Sign, Sign],
  /** From 1 to 5. */
  randomSpeed: 1,
};

const DIRECTIONS: [Sign, Sign][] = [
  ['+', '-'],
  ['-', '-'],
  ['-', '+'],
  ['+', '+'],
];

/** The next point of the walk, up to a hundred metres away for each step of the speed. */
export function getRandomGeo(latitude: number, longitude: number): LatLng {
  const { randomDirectons, randomSpeed } = simulatedWalk;
  const [lat, lng] = [latitude, longitude].map((value, axis) => {
    const step = (Math.random() / 1000) * randomSpeed;
    return Math.round(value * 1000) / 1000 + (randomDirectons[axis] === '+' ? step : -step);
  }) as [number, number];
  return { lat, lng };
}

/** Turns the walk, though never right back, and changes its speed. */
export function switchRandomDirection(): void {
  const chosen = DIRECTIONS[Math.floor(Math.random() * DIRECTIONS.length)] as [Sign, Sign];
  const isReverse = chosen.every((sign, axis) => sign !== simulatedWalk.randomDirectons[axis]);
  if (!isReverse) simulatedWalk.randomDirectons = chosen;
  simulatedWalk.randomSpeed = 1 + Math.random() * 4;
}
