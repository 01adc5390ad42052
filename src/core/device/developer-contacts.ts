/*
 * Invents an address book, which BrowserDevice.getContacts imports only when the dev option is
 * set. Most entries come from createContact; the last is written out, as it has a display name but
 * no name parts.
 */
import type { DeviceContact } from './bridge.ts';

/** Some with an account in the demonstration, most without. */
export const developerContacts: DeviceContact[] = [
  createContact('Anna', 'Berger', 'anna@example.org'),
  createContact('Jonas', 'Keller', 'jonas.keller@example.net', 'jonas@keller.example'),
  createContact('Lucía', 'Fernández', 'lucia.fernandez@example.net'),
  createContact('Omar', 'Haddad', 'omar@example.org'),
  createContact('Priya', 'Raman', 'priya@example.net'),
  { displayName: 'Workshop', emails: [{ value: 'workshop@example.net' }] },
];

/**
 * Takes any number of addresses: the second contact gets two entries in emails.
 */
function createContact(givenName: string, familyName: string, ...addresses: string[]): DeviceContact {
  const formatted = `${givenName} ${familyName}`;
  return {
    displayName: formatted,
    name: { formatted, givenName, familyName },
    emails: addresses.map((value) => ({ value })),
  };
}
