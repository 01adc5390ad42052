/** What nobody may read in a log or a report: passwords, credentials, codes and tokens, by the name they go under. */
const NAMES =
  'pw|aid|ac|uid|autologin|confirmationcode|devicetoken|registrationid|token|credential|secret|\\w*password\\w*';
const MASK = '***';

const secretName = new RegExp(`(?:^|\\.)(?:${NAMES})$`, 'i');
/** A name with its value, as in JSON (also inside a JSON text), in a form's parameters and in the log's own dumps. */
const namedValue = new RegExp(
  `\\b((?:${NAMES})(?:\\\\*["'])?\\s*[:=]\\s*)(?:(\\\\*["'])[^]*?(?:(?<!\\\\)\\2|$)|[^\\s&,;}\\])"'<]+)`,
  'gi',
);
const addressQuery = /(\b[a-z][a-z\d+.-]{0,20}:\/\/[^\s?#"'<]*)([?#][^\s"'<]*)/gi;

/** Whether the value under this name is a secret. Storage keys count by their last word. */
export function isSecret(name: string): boolean {
  return secretName.test(name);
}

/** The one way of a text into a log or a report: secrets are masked, and so are the values in addresses' queries. */
export function maskSecrets(text: string): string {
  return text
    .replace(addressQuery, (_, address: string, query: string) => address + query.replace(/=[^&#]*/g, `=${MASK}`))
    .replace(namedValue, (_, name: string, quote = '') => name + quote + MASK + quote);
}

/** A value for the log: masked as a whole when its name says so. */
export function maskNamed(name: string, value: unknown): unknown {
  return isSecret(name) ? MASK : value;
}
