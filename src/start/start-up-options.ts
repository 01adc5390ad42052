/*
 * Lets a developer choose switches in a popup, stores them under "vexa" and puts them into effect.
 * The popup opens when it is forced or when the page or the stored settings ask for it; otherwise
 * the caller's callback runs at once. One table of options feeds the list, the preselection and
 * the saving, so a new switch needs an entry there and a matching key in StartOptions. Each button
 * confirms: the selection is applied and saved first, and then the callback lets the caller go on.
 */
import { markup } from '../base/markup.ts';
import { DataRecord } from '../base/record.ts';
import { dispatch, lookup, register, registered } from '../base/registry.ts';
import { Store } from '../base/store.ts';
import { App, page, type StartOptions } from '../core/app.ts';
import { buildSettings } from '../core/build-settings.ts';
import type { MessageButton } from '../core/instruction-message.ts';
import { onOffline } from '../core/life-cycle.ts';
import { getLocalConfig, setLocalConfig } from '../core/local-config.ts';
import { StoreLocalStorage } from '../core/storage.ts';
import type { FloatingList } from '../toolkit/floating-list.ts';
import { hideSplashScreen } from './splash-screen.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    /** Switches for developers. */
    startUpOptions: {
      showDebugOptions(options: { isStartUp?: boolean; force?: boolean; callback?: () => void }): void;
    };
  }
}

interface Option {
  id: keyof StartOptions;
  name: string;
  text: string;
  /** What happens at once when it is switched on. */
  apply?: () => void;
}

const NO_LOG = 99;
const ADMINISTRATION = 8;

const OPTIONS: Option[] = [
  { id: 'holdOnStartup', name: 'Hold On Startup', text: 'Toggle this popup' },
  { id: 'offline', name: 'Offline', text: 'To have the app started in Offline mode', apply: onOffline },
  { id: 'randomGeo', name: 'Random Geo', text: 'Activate for random Geo Locations' },
  {
    id: 'resetPermission',
    name: 'Reset Permissions',
    text: 'Activate for reset device Permissions',
    apply: () => StoreLocalStorage.removeItem('vexa.com.app.config.devicePermission'),
  },
  { id: 'dev', name: 'Development', text: 'Activate to display any errors' },
  { id: 'debug', name: 'Log Level', text: 'Activate to log to console' },
  { id: 'logTracking', name: 'Log Tracking', text: 'Activate to log the tracking' },
  {
    id: 'serverLocalhost',
    name: 'Server Localhost',
    text: 'Point to localhost',
    apply: () => Object.assign(App.config, { server: buildSettings.developerServer, secure: false }),
  },
  {
    id: 'offlinestore',
    name: 'Offline Store',
    text: 'Activate to remove the store and force reload from server',
    apply: () => StoreLocalStorage.removeItem('vexa.com.app.offlineStore'),
  },
];

interface ShowOptions {
  isStartUp?: boolean;
  force?: boolean;
  callback?: () => void;
}

/** Switches for developers: before the start when somebody has asked for it, later from the title bar. */
function showDebugOptions({ isStartUp = false, force = false, callback }: ShowOptions): void {
  const stored = getLocalConfig<StartOptions>('vexa');
  // The callback has to run on this way out too, or a start that waits for it would stop here.
  if (!force && !page.config.holdOnStartup && !stored.holdOnStartup) {
    callback?.();
    return;
  }
  hideSplashScreen();
  // At the start, settings of the page win over stored ones: holdOnStartup false in storage and
  // true in the page gives true. Later, the stored ones count alone.
  const preset: StartOptions = isStartUp ? { ...stored, ...page.config } : stored;
  // Most options are plain booleans, but the log level is a number in which 0 means on, so a truth
  // test would read it the wrong way round.
  const isOn = ({ id }: Option): boolean => (id === 'debug' ? preset.debug === 0 : Boolean(preset[id]));
  const store = Store.create<Store>({ model: DataRecord });
  store.add(...OPTIONS);
  const confirm = (panel: FloatingList): void => {
    applyOptions(new Set(panel.getSelectedRecords().map(({ data }) => (data as Option).id)));
    callback?.();
  };
  dispatch({
    controller: 'controllerInstructions',
    action: 'showMessages',
    defaults: { highlight: 'box', ui: 'confirm' },
    messages: {
      title: { text: 'StartUp Options', ui: 'confirm' },
      text: 'Choose startup configuration for your App:',
      hideOnMaskTap: false,
      list: {
        store,
        cls: 'ux-noSelectionBackground',
        multiSelect: true,
        simpleSelect: true,
        selectedItemCls: 'selected',
        itemTpl: ({ name, text }: Option) =>
          markup`<div class="ux-standard-list-item-wrapper"><span class="selectBox"></span><div class="ux-standard-list-content">
            <div class="ux-standard-list-title">${name}</div><div class="ux-standard-list-text">${text}</div></div></div>`,
      },
      buttonConfig: createButtons(isStartUp, confirm),
      onCreateCallback: (panel) => {
        // The records are filtered from the store itself, because the selection model works with
        // records and not with the plain options.
        const selected = store.records.filter(({ data }) => isOn(data as unknown as Option));
        (panel as FloatingList).list.getSelectionModel().select(selected);
      },
    },
  });
}

function createButtons(isStartUp: boolean, confirm: (panel: FloatingList) => void): MessageButton[] {
  const button = (text: string, callback: (panel: FloatingList) => void, name?: string): MessageButton => ({
    text,
    name,
    callback: (panel) => callback(panel as FloatingList),
  });
  const buttons = [
    button(isStartUp ? 'Start Korvalta' : 'OK', confirm, 'OK'),
    button('Reload Korvalta', (panel) => {
      // Confirming comes before the reload, so that the new start finds the choices just made.
      confirm(panel);
      location.reload();
    }),
    button('Logout', (panel) => logOut(isStartUp, () => confirm(panel))),
  ];
  // At the start this button is left out even for a super user.
  if (!isStartUp && App.config.superUser) {
    buttons.push(
      button(
        'Admin',
        (panel) => {
          lookup('viewport').onItemtap(ADMINISTRATION);
          confirm(panel);
        },
        'ADMIN',
      ),
    );
  }
  return buttons;
}

/** At the start nobody is logged in yet: the stored log-in goes first, and the client starts without it. */
function logOut(isStartUp: boolean, confirm: () => void): void {
  if (isStartUp) {
    for (const name of ['aid', 'uid', 'authBy', 'status']) StoreLocalStorage.removeItem(`vexa.com.app.${name}`);
  }
  // The choices are saved before the logout is dispatched. At the start nothing is dispatched; the
  // callback inside confirm carries the start on.
  confirm();
  if (!isStartUp) dispatch({ controller: 'controllerApp', action: 'logout' });
}

function applyOptions(chosen: Set<string>): void {
  const options: StartOptions = {};
  for (const { id, apply } of OPTIONS) {
    const isOn = chosen.has(id);
    // Runs on each confirmation for an option that is on, even if it was on before, so an apply
    // must bear repetition. Switching an option off has no step of its own; it is just stored as
    // false.
    if (isOn) apply?.();
    // Chosen, the log level becomes 0; not chosen, 99. The same number goes to the running app and
    // to the stored options, where the popup reads 0 as selected next time.
    if (id === 'debug') App.config.debug = options.debug = isOn ? 0 : NO_LOG;
    else options[id] = isOn;
  }
  // The map helper may not be registered, in which case the choice is merely stored.
  const map = registered('MapHelper');
  if (map) map.randomMovement = chosen.has('randomGeo');
  setLocalConfig('vexa', options);
}

register('startUpOptions', { showDebugOptions });
