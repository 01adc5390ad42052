type Values = Record<string, unknown>;

/** The members that a record was given, in their order, and an object that has them and all fields, without values. */
interface Shape {
  given: readonly string[];
  empty: Values;
}

const MOST_SHAPES = 8;
const shapes = new WeakMap<ReadonlyMap<string, unknown>, Shape[]>();

/**
 * What a record's data start as: an object with all its members in place. One that grows member by member ends up as
 * a table, which takes eight times the room and is slow to make and to copy.
 */
export function startData(fields: ReadonlyMap<string, unknown>, given: Values): Values {
  let known = shapes.get(fields);
  if (!known || known.length > MOST_SHAPES) {
    known = [];
    shapes.set(fields, known);
  }
  let shape = known.find((candidate) => hasMembers(given, candidate.given));
  if (!shape) {
    shape = makeShape(fields, given);
    known.push(shape);
  }
  return { ...shape.empty };
}

function hasMembers(given: Values, names: readonly string[]): boolean {
  let index = 0;
  for (const name in given) if (name !== names[index++]) return false;
  return index === names.length;
}

function makeShape(fields: ReadonlyMap<string, unknown>, given: Values): Shape {
  const names: string[] = [];
  for (const name in given) names.push(name);
  const all = new Set([...names, ...fields.keys()]);
  // Objects that are parsed have their members in place from the start.
  return { given: names, empty: JSON.parse(`{${[...all].map((name) => `${JSON.stringify(name)}:null`)}}`) };
}
