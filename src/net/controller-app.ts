/*
 * Puts the flows for the account and the wait mask behind one registered object, so that callers
 * need only its name. Requests travel through the inherited pipeline: the flows for logging out
 * and deleting get `send` as a function and don't know the class. Other methods just unpack their
 * named arguments and pass them on.
 */
import './offline-store.ts';
import { register, registered } from '../base/registry.ts';
import type { NewVersion } from '../core/protocol.ts';
import * as flows from './account-flows.ts';
import * as logOuts from './log-out.ts';
import { OfflineItems } from './offline-items.ts';
import { RequestPipeline } from './pipeline.ts';
import { getResponse } from './preview/account.ts';
import { addAccount, type RememberedAccount } from './remembered-accounts.ts';
import type { Wait, WaitOptions } from './request.ts';
import { hideProgress, hideWait, setProgress, showWait } from './wait-mask.ts';

declare module '../base/registry.ts' {
  interface Controllers {
    controllerApp: ControllerApp;
  }
}

/** The road to the service and what concerns the account as a whole, for everybody who calls by name. */
export class ControllerApp extends RequestPipeline {
  /**
   * As a field it is set only once the constructor of the base class has run, so that constructor
   * can't see it yet.
   */
  override substitute = getResponse;

  /** Runs at every log-in: each of the others gets ready for the user. */
  initComponent(): void {
    // A controller that isn't registered is skipped, while the offline items are always set up.
    registered('controllerViews')?.initComponent();
    registered('controllerContacts')?.initComponent();
    OfflineItems.initStore();
    registered('controllerItemTracking')?.initComponent();
    registered('controllerInstructions')?.initComponent();
  }

  showWait({ wait }: { wait: Wait }): void {
    // Means the imported function: without `this`, a method's name isn't in scope here, so it
    // doesn't call itself.
    showWait(wait);
  }

  hideWait({ target }: { target?: WaitOptions['target'] } = {}): void {
    hideWait(target);
  }

  setProgress({ percentage }: { percentage: number }): void {
    setProgress(percentage);
  }

  hideProgress(): void {
    hideProgress();
  }

  protected override onLogInRefused(): void {
    logOuts.endRefusedLogIn((request) => this.send(request));
  }

  logout(options: logOuts.LogoutOptions = {}): void {
    // The choice is made anew for each request of the log-out; with `isLeaving` they all take
    // `sendLast`.
    logOuts.logout((request) => (options.isLeaving ? this.sendLast(request) : this.send(request)), options);
  }

  deleteAccount(): void {
    flows.deleteAccount((request) => this.send(request));
  }

  clearAppContent(): void {
    logOuts.clearAppContent();
  }

  addAccount(account: RememberedAccount): void {
    addAccount(account);
  }

  showIntro({ onEnd }: { onEnd?: () => void } = {}): void {
    flows.showIntro(onEnd);
  }

  handleNewVersion({ newVersion }: { newVersion: NewVersion }): void {
    flows.handleNewVersion(newVersion);
  }

  itemRemoved(removed: flows.RemovedItem): void {
    flows.itemRemoved(removed);
  }

  removeUserFromItem(member: flows.RemovedMember): void {
    // Differs from a ban only in the action that the service is told.
    flows.removeMember('delete', member);
  }

  banUserFromItem(member: flows.RemovedMember): void {
    flows.removeMember('ban', member);
  }
}

// Loading the module is enough to create the one instance and make it available by name.
register('controllerApp', new ControllerApp());
