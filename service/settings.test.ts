import { expect, test } from 'vitest';
import { readSettings } from './settings.ts';

test.each([
  ['KORVALTA_PORT', ['abc', '', '65536', '4300.5'], { '0': { port: 0 } }],
  ['KORVALTA_PASSWORD_COST', ['abc', '7', '21', '1e1'], { '8': { passwordCost: 8 } }],
  ['KORVALTA_PROMOTIONS', ['abc', '-1'], { '0': { promotionsPerDay: 0 } }],
  ['KORVALTA_DEMO', ['no', ''], { '0': { demonstration: false, superUsers: [] } }],
  [
    'KORVALTA_ADDRESS',
    ['club.example', 'https://club.example/korvalta'],
    { 'https://club.example': { publicAddress: 'https://club.example' } },
  ],
  [
    'KORVALTA_EMBEDDED_BY',
    ['https://a.example/page'],
    {
      'https://a.example, https://*.b.example:8080': { embeddedBy: ['https://a.example', 'https://*.b.example:8080'] },
    },
  ],
  ['KORVALTA_SUPER_USERS', ['mia'], { 'a@b.example c@d.example': { superUsers: ['a@b.example', 'c@d.example'] } }],
])('%s is refused by its name when it can’t be meant', (name, wrong, right) => {
  for (const value of wrong) expect(() => readSettings({ [name]: value }), value).toThrow(`${name} is "${value}"`);
  for (const [value, settings] of Object.entries(right)) {
    expect(readSettings({ [name]: value })).toMatchObject(settings);
  }
});

test('an empty variable opens neither the service nor the files beside it to others', () => {
  const names = ['HOST', 'DATA', 'CLIENT', 'DEMO_PASSWORD'];
  const empty = Object.fromEntries(names.map((name) => [`KORVALTA_${name}`, '']));
  expect(readSettings(empty)).toEqual(readSettings({}));
});

test('nobody in the demonstration has rights over others where strangers may reach it', () => {
  const rights = (env: NodeJS.ProcessEnv) => {
    const { demonstration, superUsers, tenantAdmins, tracking } = readSettings({ KORVALTA_DEMO: '1', ...env });
    return [demonstration, superUsers.length, tenantAdmins.length, tracking];
  };
  expect(rights({})).toEqual([true, 1, 1, true]);
  expect(rights({ KORVALTA_HOST: '0.0.0.0' })).toEqual([true, 0, 0, false]);
  expect(rights({ KORVALTA_ADDRESS: 'https://club.example' })).toEqual([true, 0, 0, false]);
});
