/*
 * Puts the check list editor on a screen with a toolbar and registers two forms of that screen,
 * one built on Sheet and one on Panel. A mixin holds what both share: the toolbar comes first,
 * with its save button disabled, and the editor is built when the content is first initialised.
 * From then on the editor's events steer the screen: `valid` switches the save button and `close`
 * hides the screen. Hiding also leads to its destruction, so one screen serves one opening.
 */
import { Button } from '../base/button.ts';
import type { Layout } from '../base/container.ts';
import type { PanelLifecycle, ViewConfig } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { createCloseButton } from '../toolkit/bar-button.ts';
import { Panel } from '../toolkit/panel.ts';
import { Sheet } from '../toolkit/sheet.ts';
import { type Title, Toolbar } from '../toolkit/title-toolbar.ts';
import { CheckListEditor, type CheckListViewConfig } from './check-list-editor.ts';

declare module '../base/views.ts' {
  interface Views {
    panelSheetCheckList: CheckListSheet;
    panelPopupCheckList: CheckListPopUp;
  }
}

// biome-ignore lint/suspicious/noExplicitAny: what classes are mixed into has to be written like this
type ScreenBase = new (...args: any[]) => PanelLifecycle;

/** The editor as a screen. The cross closes it and keeps nothing. */
function withEditor<B extends ScreenBase>(Base: B) {
  return class extends Base {
    override layout: Layout = 'fit';
    /**
     * `declare` narrows the type of the inherited field and emits no code, so the value that the
     * base holds stays untouched.
     */
    declare viewConfig: ViewConfig & CheckListViewConfig & { title: Title };
    saveButton!: Button;
    editor?: CheckListEditor;

    protected override initComponent(): void {
      super.initComponent();
      const { title } = this.viewConfig;
      this.saveButton = Button.create({
        text: text('save'),
        ui: 'confirm',
        disabled: true,
        // The toolbar is built before the editor, so the editor is looked up at the moment of the
        // click and may still be undefined here.
        handler: () => this.editor?.save(),
      });
      this.addDocked(
        Toolbar.create({
          left: [createCloseButton(() => void this.hide())],
          right: [this.saveButton],
          titleTop: title.top,
          titleBottom: title.bottom,
        }),
      );
    }

    override initComponentContent(): void {
      // The content may be initialised again. This check keeps a second editor and a second
      // tracking event away.
      if (!this.editor) {
        this.buildEditor();
        sendEventTracking({ page: 'checkList' });
      }
      super.initComponentContent();
    }

    override hasUnsavedValues(): boolean {
      // Without an editor nothing can have been typed yet, so the answer is false and leaving
      // isn't held up.
      return this.editor?.hasUnsavedValues() ?? false;
    }

    buildEditor(): void {
      const { viewConfig } = this;
      this.editor = CheckListEditor.create({
        viewConfig,
        listeners: { valid: (isValid) => this.saveButton.setDisabled(!isValid), close: () => void this.hide() },
      });
      this.add(this.editor);
      // The guard gets a function, not a value, so that it sees the state at the time of leaving.
      // True means that nothing would be lost.
      this.own(lookup('screenServices').guardLeaving(() => !this.hasUnsavedValues()));
      // The next list is another one.
      this.addListener('hide', () => this.later(0, () => this.destroy()));
    }
  };
}

/** On a phone, it is the whole page. */
class CheckListSheet extends withEditor(Sheet) {
  static override showRendered = true;
}

/** On a tablet, it is a window. */
class CheckListPopUp extends withEditor(Panel) {
  static override popUp = { type: 'simple', width: '60%', height: '80%', hideOnMaskTap: false } as const;
}

// Both names have to match the `Views` declaration above, and `showEditor` in check-lists.ts picks
// one of them by `tabletMode`.
registerView('panelSheetCheckList', CheckListSheet);
registerView('panelPopupCheckList', CheckListPopUp);
