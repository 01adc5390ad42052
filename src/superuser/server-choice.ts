import { dispatch } from '../base/registry.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { buildSettings } from '../core/build-settings.ts';
import { text } from '../core/texts.ts';
import { getUnheardLogOut } from '../net/log-out.ts';
import { RadioField } from '../toolkit/checkbox.ts';

interface ServerEntry {
  /** Host and path, ending in "/". Empty: the page's own host. */
  server: string;
  secure: boolean;
}

const production: ServerEntry = { server: buildSettings.server, secure: App.config.secure };
const development: ServerEntry = { server: buildSettings.developerServer, secure: false };

/** The services that this client can talk to; the one in use is ticked. */
export function createServerFields(): RadioField[] {
  const inUse = App.config.server === production.server ? production : development;
  const fields = [production, development].map((entry) =>
    RadioField.create({
      name: 'server',
      label: entry.server || location.host,
      value: entry,
      checked: entry === inUse,
    }),
  );
  const restore = (): void => {
    for (const field of fields) field.input.checked = field.value === inUse;
  };
  for (const field of fields) {
    field.addListener('check', () => {
      if (field.value !== inUse) onServerChange(field.value as ServerEntry, restore);
    });
  }
  return fields;
}

function onServerChange(entry: ServerEntry, restore: () => void): void {
  alert({
    title: 'Server change',
    msg: 'Sure you want to quit server?',
    returnFunction: {
      fn: (answer) => {
        // Until the log-out has ended, it is still the former one.
        restore();
        if (answer === 'yes')
          dispatch({ controller: 'controllerApp', action: 'logout', callback: () => change(entry) });
      },
    },
  });
}

/** The key of the log-in is for the former service alone. As long as that hasn't heard of the log-out, it is told again. */
function change({ server, secure }: ServerEntry): void {
  if (getUnheardLogOut()) {
    alert({ title: 'Server change', msg: text('general.server.error.text'), ui: 'decline' });
    return;
  }
  if (App.config.serverRelativPath) {
    // A page from the web may talk to the service that it came from, and to no other one: that has a page of its own.
    location.assign(`${secure ? 'https' : 'http'}://${server}`);
    return;
  }
  Object.assign(App.config, { server, secure });
  dispatch({
    controller: 'controllerApp',
    action: 'send',
    url: 'account',
    params: { logout: '' },
    backgroundRequest: true,
    ignoreResponse: true,
  });
}
