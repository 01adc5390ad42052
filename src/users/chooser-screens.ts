import { sameCode } from '../base/code.ts';
import type { Layout } from '../base/container.ts';
import type { PanelLifecycle } from '../base/panel-lifecycle.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { Panel } from '../toolkit/panel.ts';
import { Sheet } from '../toolkit/sheet.ts';
import type { UserChooserConfig } from './chooser-config.ts';
import type { PersonList } from './person-list.ts';
import { UserChooser } from './user-chooser.ts';

declare module '../base/views.ts' {
  interface Views {
    panelSheetServerUser: ServerUserSheet;
    panelPopupServerUser: ServerUserPopUp;
    panelViewServerUser: ServerUserView;
    panelViewServerUserInvite: ServerUserInviteView;
  }
}

// biome-ignore lint/suspicious/noExplicitAny: what classes are mixed into has to be written like this
type ScreenBase = new (...args: any[]) => PanelLifecycle;

/** The people chooser as a screen. */
function withUserChooser<B extends ScreenBase>(Base: B, isOverlay: boolean) {
  return class extends Base {
    override layout: Layout = 'fit';
    declare viewConfig: UserChooserConfig;
    declare list?: PersonList;
    chooser!: UserChooser;

    protected override initComponent(): void {
      super.initComponent();
      this.addCls('panelSheetServerUser');
      this.chooser = new UserChooser(this, isOverlay);
    }

    override initComponentContent(): void {
      if (!this.list) {
        this.chooser.createLists();
        this.list = this.chooser.list;
      }
      super.initComponentContent();
    }

    override onViewReady(): void {
      // What it is opened for is forgotten with the activation, which may come along.
      this.chooser.onViewReady();
      super.onViewReady();
    }

    override onViewActivated(): void {
      super.onViewActivated();
      this.chooser.onViewActivated();
    }
  };
}

/** On a phone, it is the whole page. */
class ServerUserSheet extends withUserChooser(Sheet, true) {
  static override showRendered = true;
}

/** On a tablet, it is a window. */
class ServerUserPopUp extends withUserChooser(Panel, true) {
  static override popUp = { type: 'simple', width: '60%', height: '80%', hideOnMaskTap: false } as const;
}

/** Who belongs to an item or a group. */
class ServerUserInviteView extends withUserChooser(Panel, false) {
  override listHighLightEvent = 'show' as const;

  protected override initComponent(): void {
    super.initComponent();
    this.listenTo(lookup('TreeStore'), 'AppStoreItemRemoved', (item) => {
      const isAbout = sameCode(item.itemCode, this.viewConfig.itemObject?.itemCode);
      if (isAbout) dispatch({ controller: 'controllerApp', action: 'itemRemoved', item });
    });
  }
}

/** One of the screens that the menu leads to. */
class ServerUserView extends ServerUserInviteView {
  override hasMenuToolbar = true;
}

registerView('panelSheetServerUser', ServerUserSheet);
registerView('panelPopupServerUser', ServerUserPopUp);
registerView('panelViewServerUser', ServerUserView);
registerView('panelViewServerUserInvite', ServerUserInviteView);
