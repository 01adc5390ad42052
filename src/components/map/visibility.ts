import { MandantConfig } from '../../core/tenant.ts';
import { text } from '../../core/texts.ts';

/** A choice of how far away people may be: the kilometres, with a name. */
export interface RadiusStep {
  text: string;
  value: number;
}

/** Only members find the item. */
export const PRIVATE = 0;
/** Everybody does, wherever they are. */
export const UNIVERSAL = -1;

const STEPS: [key: string, radius: number][] = [
  ['private', PRIVATE],
  ['neighbor', 0.1],
  ['community', 0.5],
  ['citywide', 2.5],
  ['huge', 10],
  ['everywhere', 100],
];

/** From how far away an item can be found. */
export function getVisibilityMap(): RadiusStep[] {
  const isUniversal = Number(MandantConfig.getConfigValue('hasPositionUniversal')) === 1;
  const steps = isUniversal ? [...STEPS, ['universe', UNIVERSAL] as const] : STEPS;
  return steps.map(([key, value]) => ({ text: text(`visibility.${key}`), value }));
}

/** The first step for a radius that isn't one of them. */
export function getIndexFromRadiusModel(radius: unknown, steps: readonly RadiusStep[] = getVisibilityMap()): number {
  return Math.max(
    0,
    steps.findIndex(({ value }) => value === Number(radius)),
  );
}

export function getVisibilityName(radius: unknown): string {
  const steps = getVisibilityMap();
  return steps[getIndexFromRadiusModel(radius, steps)]?.text ?? '';
}
