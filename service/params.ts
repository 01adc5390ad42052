/** The parameters of a request. The client sends everything as text, and lists by repeating the name. */
export class Params {
  private readonly values: Record<string, unknown>;

  constructor(values: unknown) {
    this.values = (values ?? {}) as Record<string, unknown>;
  }

  /** As it was typed; empty when missing. */
  text(name: string): string {
    const value = Object.hasOwn(this.values, name) ? this.values[name] : undefined;
    const first = Array.isArray(value) ? value[0] : value;
    // An object isn't a text, and can make the attempt to read it as one fail.
    return first === undefined || first === null || typeof first === 'object' ? '' : String(first);
  }

  /** For values that nobody types: missing, empty, "null" and "undefined" are all no value. */
  value(name: string): string | undefined {
    const text = this.text(name);
    return text === '' || text === 'null' || text === 'undefined' ? undefined : text;
  }

  number(name: string): number | undefined {
    const number = Number(this.value(name) ?? Number.NaN);
    return Number.isFinite(number) ? number : undefined;
  }

  /** A switch: "true" or "1". */
  flag(name: string): boolean {
    return /^(true|1)$/.test(this.text(name));
  }

  /** A value sent as JSON: nothing when it is missing or can't be read. Look at its form before using it. */
  json(name: string): unknown {
    const text = this.value(name);
    if (text === undefined) return undefined;
    try {
      return parseValue(text);
    } catch {
      return undefined;
    }
  }

  has(name: string): boolean {
    return Object.hasOwn(this.values, name);
  }

  /** To keep a request and carry it out again. */
  toJSON(): Record<string, unknown> {
    return this.values;
  }
}

/** Everybody waits while a value is read. The points of a trip that took a whole day without a connection are fewer. */
const MOST_PARTS = 100_000;

/**
 * Reads what comes as JSON. Whoever makes a text or a number of a value asks for these two, and would stumble over
 * anything that isn't a function.
 */
export function parseValue(json: string): unknown {
  if (json.split(/[[{,]/, MOST_PARTS + 1).length > MOST_PARTS) throw new RangeError('Too many values');
  return JSON.parse(json, (name, value) => (name === 'toString' || name === 'valueOf' ? undefined : value));
}
