/**
 * Checks the environment variables of the build, one pattern for each, and ends the process at the
 * first value that doesn't fit, with its name and the form it needs.
 */
const page = [/^https?:\/\/[^\s/]+/, 'an address such as https://club.example'];
const service = [/^[^\s/:]+(:\d+)?\/(\S+\/)?$/, 'the host and path of a service, such as club.example/'];

const FORMS = {
  VITE_SERVER: service,
  VITE_DEVELOPER_SERVER: service,
  VITE_PUBLIC_WEB_ADDRESS: page,
  VITE_TILE_CREDIT_PAGE: page,
  VITE_CONTACT_PAGE: [
    /^(https?:\/\/|mailto:)\S/,
    'an address such as https://club.example/contact or mailto:us@club.example',
  ],
  VITE_TILE_ADDRESS: [/^https?:\/\/(?=.*\{z\})(?=.*\{x\})(?=.*\{y\})/, 'an address with {z}, {x} and {y}'],
  VITE_OVERWRITES_INTEGRITY: [/^sha(256|384|512)-/, 'a digest that begins with sha256-, sha384- or sha512-'],
};

/** What can't be meant would break a screen much later, and nobody would know why. */
export function refuseWrongVariables() {
  for (const [name, [form, rule]] of Object.entries(FORMS)) {
    const value = process.env[name];
    // A variable that is unset or empty passes: only a value that is there has to fit.
    if (!value || form.test(value)) continue;
    console.error(`Korvalta can't be built: ${name} is "${value}" and has to be ${rule}.`);
    process.exit(1);
  }
}
