import '../toolkit/select-box.css';
import './choice.css';
import { Button } from '../base/button.ts';
import { type Code, sameCode } from '../base/code.ts';
import { Container } from '../base/container.ts';
import { lookup } from '../base/registry.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { logDebug, logInfo } from '../core/log.ts';
import { SAMPLE_ITEM_CODE } from '../core/protocol.ts';
import { countText, text } from '../core/texts.ts';
import type { List } from '../toolkit/list.ts';
import { Panel } from '../toolkit/panel.ts';
import { tellRefused } from './refused-people.ts';

/** By his account or, with a name, by his address. */
interface InvitedPerson {
  userCode?: string;
  name?: string;
  id?: string;
}

/** People are invited by a large button at the bottom, which says how many invitations it sends. */
export abstract class InvitationScreen extends Panel {
  readonly buttonInvite = Button.create({
    text: text('sendInvitationSingle'),
    ui: 'confirm',
    cls: 'kv-button-big',
    disabled: true,
    handler: () => this.onSelectionSuccess(),
  });

  /** It stays that of the item for which the screen was opened, wherever the user has been meanwhile. */
  override getItemCode(): Code | null | undefined {
    this.viewConfig.itemCode ??= App.config.activeItemCode;
    return this.viewConfig.itemCode;
  }

  /** What the button does. */
  protected abstract onSelectionSuccess(): void;

  protected createInviteBar(): Container {
    return Container.create({ dock: 'bottom', cls: 'choiceBar', items: [this.buttonInvite] });
  }

  /** The button follows what is marked in a list. */
  protected countMarked(list: List): void {
    const onItemSelected = (): void => {
      const count = list.getSelectionCount();
      logDebug(`Selected contacts: ${count}`);
      if (count > 0) this.buttonInvite.setText(countText(count, 'sendInvitationSingle', 'sendInvitation'));
      this.buttonInvite.setDisabled(count === 0);
    };
    list.addListener('selectionchange', onItemSelected);
  }

  /** Until the answer comes, nothing else can be marked. */
  setInviting(isInviting: boolean): void {
    this.buttonInvite.setLoading(isInviting);
    this.setWaiting(isInviting);
  }

  /** Invites people to the active item. A failure leaves everything as it was. */
  protected inviteToActiveItem(users: readonly InvitedPerson[], leave = (): void => this.onBackAction()): void {
    const { activeItemCode, authenticateBy } = App.config;
    if (sameCode(activeItemCode, SAMPLE_ITEM_CODE)) {
      alert({ title: text('app.demo.save.title'), msg: text('app.demo.save.msg') });
      this.onBackAction();
      return;
    }
    logInfo('Invite selected users...');
    this.setInviting(true);
    lookup('TreeStore').synchronize({
      url: 'itemUserData',
      params: { action: 'add', authenticateBy, itemCode: activeItemCode, users: JSON.stringify(users) },
      callbackFunction: (answer) => {
        tellRefused(text('item.user.add.title'), answer);
        if (this.isDestroyed) return;
        this.setInviting(false);
        if (answer.success && !this.isGone) leave();
      },
    });
  }
}
