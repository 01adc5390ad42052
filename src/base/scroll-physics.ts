export type Axis = 'x' | 'y';

export interface Offset {
  x: number;
  y: number;
}
