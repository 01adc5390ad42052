/*
 * Builds the page about the application from a docked bar, a header and rows that lead elsewhere.
 * The bar is made when the component is set up, the rest when its content is. Help, feedback and
 * sharing appear only where the build, the registered views or the kind of user and tenant allow
 * them.
 */
import '../toolkit/form-page.css';
import './settings.css';
import { registered } from '../base/registry.ts';
import { hasView, openView, openViewByName, registerView } from '../base/views.ts';
import { createAppHeader } from '../components/app-header.ts';
import { App } from '../core/app.ts';
import { buildSettings } from '../core/build-settings.ts';
import { device } from '../core/device/device.ts';
import { MandantConfig } from '../core/tenant.ts';
import { text } from '../core/texts.ts';
import { sendEventTracking } from '../core/usage.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

/**
 * Gives the name its type; registerView at the end ties the class to it at run time.
 */
declare module '../base/views.ts' {
  interface Views {
    panelAbout: ViewAbout;
  }
}

/**
 * Has no leading slash, so it replaces what follows the last slash of the base: /app/ leads to
 * /app/search, but /app to /search.
 */
const HELP = 'search?type=cat&search=Funktionen&p=1';

/** The application itself: help, news, a way to its makers, and to friends. */
export class ViewAbout extends Panel {
  override cls = 'formPage settingsPage';
  override scroll = 'vertical' as const;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(Toolbar.create({ left: [createBackButton(() => this.onBackAction())] }));
    sendEventTracking({ page: 'about' });
  }

  override initComponentContent(): void {
    // Number lets 1 and "1" count alike; a missing value becomes NaN and so means no business
    // user.
    const isBusiness = Number(App.config.userConfig?.business) === 1;
    this.add(createAppHeader(isBusiness ? 'web_kvb.png' : undefined), FieldSet.create({ items: this.createRows() }));
    if (!isBusiness && !MandantConfig.getConfigValue('isIsolated')) {
      const options = { targetURL: text('promo.korvalta.url'), title: text('promo.korvalta.share') };
      // Without a registered FormSharing, or when it returns nothing, the page simply lacks this
      // part.
      const sharing = registered('FormSharing')?.getSharingFieldSet(this, options);
      if (sharing) this.add(sharing);
    }
    super.initComponentContent();
  }

  private createRows(): TextFieldOption[] {
    const { publicWebAddress } = buildSettings;
    const rows = [
      this.createRow('itemFormChangelog', 'about.changelog', () =>
        openView('panelChangelog', {}, { showRendered: false }),
      ),
    ];
    // Without a base, new URL would throw on the relative address. The row goes in front, so the
    // order is help, news, feedback.
    if (publicWebAddress) {
      rows.unshift(
        TextFieldOption.create({
          label: text('help'),
          hasNarrow: true,
          autoRemoveClick: true,
          handler: () => device.openAddress(new URL(HELP, publicWebAddress).href),
        }),
      );
    }
    if (hasView('panelFeedback'))
      rows.push(this.createRow('itemFormFeedback', 'feedback', () => openViewByName('panelFeedback')));
    return rows;
  }

  private createRow(id: string, label: string, open: () => void): TextFieldOption {
    return TextFieldOption.create({
      id,
      label: text(label),
      hasNarrow: true,
      // The row's own id is marked as active before the view opens, so both must stay the same.
      handler: () => {
        this.setActiveElement(id);
        open();
      },
    });
  }
}

registerView('panelAbout', ViewAbout);
