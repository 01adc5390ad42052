/** What nobody may read in a log or a report: passwords, credentials, codes and tokens, by the name they go under. */
const NAMES =
  'pw|aid|ac|uid|autologin|confirmationcode|devicetoken|registrationid|token|credential|secret|\\w{0,30}password\\w{0,30}';
const MASK = '***';

const secretName = new RegExp(`(?:^|\\.)(?:${NAMES})$`, 'i');
/**
 * A name with its value, as in JSON (also inside a JSON text), in a form's parameters and in the log's own dumps. All
 * repetitions before the value are limited: answers of any length pass here.
 */
const namedValue = new RegExp(
  `\\b((?:${NAMES})(?:\\\\{0,9}["'])?\\s{0,9}[:=]\\s{0,9})(?:(\\\\{0,9}["'])[^]*?(?:(?<!\\\\)\\2|$)|[^\\s&,;}\\])"'<]+)`,
  'gi',
);
const address = /\b[a-z][a-z\d+.-]{0,20}:\/\/[^\s"'<]+/gi;

/** Whether the value under this name is a secret. Storage keys count by their last word. */
function isSecret(name: string): boolean {
  return secretName.test(name);
}

/** The one way of a text into a log or a report: secrets are masked, and so are the values in addresses' queries. */
export function maskSecrets(text: string): string {
  return text
    .replace(address, hideQueryValues)
    .replace(namedValue, (_, name: string, quote = '') => name + quote + MASK + quote);
}

function hideQueryValues(link: string): string {
  const end = link.search(/[?#]/);
  return end < 0 ? link : link.slice(0, end) + link.slice(end).replace(/=[^&#]*/g, `=${MASK}`);
}

/** A value for the log: masked as a whole when its name says so. */
export function maskNamed(name: string, value: unknown): unknown {
  return isSecret(name) ? MASK : value;
}
