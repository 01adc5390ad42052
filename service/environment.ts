/**
 * The environment variables that the service reads. What can't be meant is refused at the start, in a sentence that
 * names the variable: it would do harm much later, and nobody would know why.
 */
export class Environment {
  private readonly values: NodeJS.ProcessEnv;

  constructor(values: NodeJS.ProcessEnv) {
    this.values = values;
  }

  /** As it is written; nothing when it isn't set. */
  text(name: string): string | undefined {
    return this.values[name];
  }

  /** The client stands at a host name of its own: it asks for everything from there on. */
  origin(name: string): string | undefined {
    const rule = 'an address without a path, such as https://club.example';
    return this.read(name, /^(https?:\/\/[^\s/?#@]+\/?)?$/, rule);
  }

  /** A whole number. */
  number(name: string, least: number, most: number): number | undefined {
    const rule = `a whole number from ${least} to ${most}`;
    const text = this.read(name, /^\d{1,9}$/, rule);
    const number = text === undefined ? undefined : Number(text);
    if (number !== undefined && (number < least || number > most)) throw this.refuse(name, rule);
    return number;
  }

  flag(name: string): boolean | undefined {
    const text = this.read(name, /^[01]$/, '1 or 0');
    return text === undefined ? undefined : text === '1';
  }

  /** Several values with commas or blanks between them. */
  list(name: string, form: RegExp, example: string): string[] | undefined {
    const values = this.text(name)
      ?.split(/[\s,;]+/)
      .filter(Boolean);
    if (values?.some((value) => !form.test(value))) throw this.refuse(name, `a list of values such as ${example}`);
    return values;
  }

  private read(name: string, form: RegExp, rule: string): string | undefined {
    const text = this.text(name);
    if (text !== undefined && !form.test(text)) throw this.refuse(name, rule);
    return text;
  }

  private refuse(name: string, rule: string): Error {
    return new Error(`${name} is "${this.text(name)}" and has to be ${rule}.`);
  }
}
