import { register } from '../base/registry.ts';
import { openView } from '../base/views.ts';
import { getAccounts } from '../net/remembered-accounts.ts';
import type { Panel } from '../toolkit/panel.ts';
import type { EntryMode } from './entry-form.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerWebWelcome: typeof webWelcome;
  }
}

const webWelcome = {
  /** Opens the form for logging in, with the accounts of this device, or the one for signing up. */
  showSignIn({ mode, view }: { mode: EntryMode; view: Panel }): void {
    const ac = mode === 'signIn' ? getAccounts() : undefined;
    openView('panelWelcomeWeb', { mode, ac }, { history: view.getHistory() });
  },
};

register('controllerWebWelcome', webWelcome);
