/*
 * Builds the settings page from the user's config and the tenant's options: the profile row, rows
 * that lead to other pages, switches and format fields. Switches and formats go through
 * settings-changes, which writes the config first, sends the value and runs the undo given here if
 * the service refuses. The language works the other way round: it waits for its texts, then all
 * rows are built anew. The rows that hints point at are kept in a map, which is filled again with
 * each build.
 */
import '../toolkit/form-page.css';
import './settings.css';
import type { Component } from '../base/component.ts';
import { dispatch, isRegistered, lookup } from '../base/registry.ts';
import { hasView, openView, openViewByName, registerView, type ViewConfigOf } from '../base/views.ts';
import { App } from '../core/app.ts';
import { device } from '../core/device/device.ts';
import { tellFailure } from '../core/failures.ts';
import { getDemoConfig } from '../core/hints.ts';
import type { InstructionMessage } from '../core/instruction-message.ts';
import { setAppLanguage } from '../core/language.ts';
import { getStartOptions } from '../core/local-config.ts';
import type { LanguageAnswer, UserConfig } from '../core/protocol.ts';
import { isTenantAdmin, MandantConfig } from '../core/tenant.ts';
import { AppRes, text, textMarkup } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import type { MenuToolbar } from '../shell/menu-toolbar.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { OptionRow, TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { SelectField } from '../toolkit/select-field.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { changeFormat, changeSwitch, getOwnPicture, type Switch } from './settings-changes.ts';
import { getDateFormatOptions, getLanguageOptions, getTimeFormatOptions } from './settings-choices.ts';

declare module '../base/views.ts' {
  interface Views {
    panelProfile: ViewProfile;
  }
}

/** What users set for themselves. Everything takes effect at once. */
export class ViewProfile extends Panel {
  override cls = 'formPage settingsPage';
  override scroll = 'vertical' as const;
  override hasMenuToolbar = true;
  /**
   * Kept because its title is replaced when the language changes.
   */
  private bar!: Toolbar;
  /**
   * Set by buildRows, as is `settings`, and replaced at each rebuild. Read them from the view when
   * needed; a reference kept elsewhere would point to a removed row.
   */
  private profileRow!: TextFieldOption;
  private settings!: FieldSet;
  /** What the hints point at. */
  private parts = new Map<string, Component>();

  /**
   * Read from App.config at each use, so an undo that runs late sees the values of that moment.
   * The user's config must be there before the page is built.
   */
  private get userConfig(): UserConfig {
    return App.config.userConfig as UserConfig;
  }

  protected override initComponent(): void {
    super.initComponent();
    this.bar = Toolbar.create({ titleBottom: text('settings') });
    this.addDocked(this.bar);
    sendEventTracking({ page: 'profile' });
  }

  override initComponentContent(): void {
    this.buildRows();
    // The listener looks up profileRow when it runs, so it also reaches the row made after a
    // language change and is registered just once.
    this.listenTo(lookup('TreeStore'), 'AppStoreMyUserChanged', () => this.refreshUserProfile());
    super.initComponentContent();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    this.showIntroduction();
  }

  // ----------------------------------------------------------------------------------------------- the rows

  private buildRows(): void {
    // Without this, a row that isn't made again would leave its removed predecessor behind as the
    // target of a hint.
    this.parts.clear();
    this.profileRow = TextFieldOption.create({
      id: 'toggleUserProfile',
      big: true,
      hasNarrow: true,
      label: this.userConfig.name,
      image: { img: getOwnPicture() ?? getImageUrl('StartUpImage.png'), cls: 'user' },
      handler: ({ id }) => {
        this.setActiveElement(id);
        openView('panelCreateProfile', this.viewConfig);
      },
    });
    this.settings = FieldSet.create({
      title: text('profile.settings.title'),
      questionMark: () => this.onQuestionSettings(),
      items: [...this.createSwitches(), ...this.createNoticeRows()],
    });
    const groups = [
      FieldSet.create({ items: [this.profileRow] }),
      FieldSet.create({ items: this.createPages() }),
      FieldSet.create({ title: text('mandant.settings'), items: this.createAdministration() }),
      this.settings,
      FieldSet.create({ items: this.createFormats() }),
    ];
    // A group without rows is dropped, so users who administer nothing don't see a lone title.
    this.add(...groups.filter(({ items }) => items.length > 0));
  }

  /**
   * Follows changes of the own user in the store, such as a new name after the profile was saved.
   * Without a picture, the default image is shown.
   */
  refreshUserProfile(): void {
    this.profileRow.setLabel(this.userConfig.name);
    this.profileRow.setImage(getOwnPicture() ?? getImageUrl('StartUpImage.png'));
  }

  private createPages(): Component[] {
    const { viewConfig } = this;
    const rows: Component[] = [];
    // The tenant's option alone isn't enough: the controller must be registered too, since a tap
    // on the row is dispatched to it.
    if (MandantConfig.getConfigValue('hasMyPerformance') && isRegistered('controllerSharingPerformance')) {
      const row = this.createRow('toggleMySharingPerformance', 'mySharingPerformance', 'Button_statistics.png', () => {
        dispatch({
          controller: 'controllerSharingPerformance',
          action: 'showGenerealStatistics',
          viewConfig,
          history: this.getHistory(),
        });
      });
      // Kept for the introduction, which has a hint for this row. The other rows made here have
      // none.
      this.parts.set('performance', row);
      rows.push(row);
    }
    if (this.userConfig.promo && hasView('panelPromotionList')) {
      rows.push(
        this.createRow('togglePromo', 'profile.promo', 'Button_eye.png', () =>
          openViewByName('panelPromotionList', {}, { showRendered: false }),
        ),
      );
    }
    if (MandantConfig.getConfigValue('hasProfileAccount')) {
      rows.push(
        this.createRow('toggleAccount', 'account', 'Button_account.png', () =>
          openView('panelProfileAccount', viewConfig),
        ),
      );
    }
    if (MandantConfig.getConfigValue('hasProfileKorvalta')) {
      rows.push(this.createRow('toggleKorvalta', 'about.app', 'Button_korvalta.png', () => openView('panelAbout')));
    }
    return rows;
  }

  /** For those who administer an organisation. */
  private createAdministration(): Component[] {
    // All three must hold: the user's role, the tenant's option and a registered view. The empty
    // list makes buildRows leave out the whole group.
    if (!isTenantAdmin() || !MandantConfig.getConfigValue('hasUserGroups') || !hasView('panelUserGroups')) return [];
    return [
      TextFieldOption.create({
        id: 'toggleUserGroups',
        label: text('usergroup.title'),
        image: getImageUrl('Button_3.png'),
        hasNarrow: true,
        handler: ({ id }) => {
          this.setActiveElement(id);
          openViewByName('panelUserGroups', {}, { showRendered: false });
        },
      }),
    ];
  }

  private createSwitches(): Component[] {
    const { superUser } = App.config;
    // Location tracking is offered on a ready device; in other surroundings only super users and
    // the dev start option get the switch.
    const hasPosition = device.deviceReady || superUser || getStartOptions().dev;
    // A switch that isn't offered leaves a falsy value in the list, which the instanceof filter
    // takes out. With hasHints off, for example, the last entry is dropped.
    return [
      this.createSwitch('inAppNotification', 'profile.group.inapp.title'),
      this.createSwitch('inAppNotificationSound', 'profile.inapp.toggle.notificationSound'),
      hasPosition && this.createSwitch('locationTracking', 'profile.item.tracking.option.locationTracking'),
      MandantConfig.getConfigValue('hasHints') && this.createSwitch('demo', 'profile.toggle.hints'),
    ].filter((row) => row instanceof OptionRow);
  }

  private createSwitch(key: Switch, label: string): OptionRow {
    // Only 1 counts as on. A missing setting gives NaN and thus 0, so a user without the entry
    // sees the switch off.
    const read = (): 0 | 1 => (Number(this.userConfig[key]) === 1 ? 1 : 0);
    const row = OptionRow.create({
      label: text(label),
      toggle: {
        value: read(),
        handler: (toggle, _thumb, value) =>
          changeSwitch(key, value, () => {
            // The answer can come after the page was closed or its rows were rebuilt, so a
            // destroyed toggle is left alone. The config already holds the old value here; should
            // setValue call the handler again, changeSwitch finds no difference and sends nothing.
            if (!toggle.isDestroyed) toggle.setValue(read());
          }),
      },
    });
    // The key of the setting is also the key under which the hints find the row.
    this.parts.set(key, row);
    return row;
  }

  private createNoticeRows(): Component[] {
    // The items are read from the store when the row is tapped, not when it is built, so the page
    // opens with the list of that moment.
    const createNotices = (id: string, label: string, mode: ViewConfigOf<'panelNotification'>['mode']): Component =>
      this.createRow(id, label, 'Button_messages.png', () =>
        openView('panelSubNotification', { mode, items: lookup('TreeStore').itemList }),
      );
    const mail = createNotices('toggleNotificationsMail', 'settings.notification.email', 'emailNotification');
    // Push needs a device, so a browser gets the mail row alone, except for super users. Where
    // both exist, push comes first.
    if (!device.deviceReady && !App.config.superUser) return [mail];
    return [createNotices('toggleNotificationsPush', 'item.settings.pushNotification', 'pushNotification'), mail];
  }

  /**
   * The chosen language is turned into a number because onLangChange compares with ===; a '2'
   * would never equal the 2 in AppRes.
   */
  private createFormats(): Component[] {
    return [
      SelectField.create({
        label: text('app.profile.language'),
        options: getLanguageOptions(),
        hiddenValue: AppRes.langCode,
        listeners: { change: (field, langCode) => this.onLangChange(field, Number(langCode)) },
      }),
      this.createFormat('formatDate', 'app.format.date', getDateFormatOptions()),
      this.createFormat('formatTime', 'app.format.time', getTimeFormatOptions()),
    ];
  }

  private createFormat(key: 'formatDate' | 'formatTime', label: string, options: SelectField['options']): SelectField {
    return SelectField.create({
      label: text(label),
      options,
      hiddenValue: this.userConfig[key],
      listeners: {
        change: (field, pattern) =>
          changeFormat(key, String(pattern), () => {
            // By now the old pattern is back in the config, so reading it again gives the field
            // what the service has. A field removed in the meantime is skipped.
            if (!field.isDestroyed) field.setValue(this.userConfig[key]);
          }),
      },
    });
  }

  // -------------------------------------------------------------------------------------------- the language

  /** The page speaks the new language as soon as its texts have come. */
  private onLangChange(field: SelectField, langCode: number): void {
    // Choosing the current language sends nothing. The check also stops a second round if putting
    // the field back after a failure fires its change event.
    if (langCode === AppRes.langCode) return;
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'userData',
      params: { action: 'changeLang', langCode },
      wait: { target: this.body },
      // Success without texts counts as a failure, since the page would have nothing to show. The
      // new language is set for the whole app even if this page is gone by then; only the work on
      // its own rows depends on it still being there.
      callbackFunction: (answer) => {
        const { success, langObject } = answer as LanguageAnswer;
        if (success && langObject) {
          // Must come first: the menu and the rows fetch their texts while they are being built
          // and would otherwise get the old language again.
          setAppLanguage(langObject);
          lookup('viewport').refreshMenuList(true);
          if (!this.isDestroyed) this.onLangChanged();
          return;
        }
        // AppRes still has the former code, because only a successful answer changes it.
        if (!this.isDestroyed) field.setValue(AppRes.langCode);
        tellFailure(answer);
      },
    });
  }

  /**
   * Labels are fixed when a row is created, so the rows are thrown away and built again instead of
   * being relabelled. The toolbar stays and only gets a new title.
   */
  private onLangChanged(): void {
    this.bar.setTitle({ bottom: text('settings') });
    this.removeAll();
    this.buildRows();
    (this.appBar as MenuToolbar | undefined)?.changeLang();
  }

  // -------------------------------------------------------------------------------------------------- hints

  showIntroduction(): void {
    if (getDemoConfig('viewProfile')) return;
    // The question mark belongs to the field set and has no entry in `parts`, so it is looked up
    // in the page by its class. If it isn't found, null makes explain() skip the hint.
    const questionMark = this.settings.el.querySelector<HTMLElement>('.x-form-fieldset-questionMark');
    this.explain([
      ['mySharingPerformance', 'app.profile.info.sharingPerformance.text', this.parts.get('performance')],
      ['profile.help.helpButton.title', 'profile.help.helpButton.text', questionMark, 'mask'],
      ['profile.toggle.hints', 'profile.help.hints.text', this.parts.get('demo')],
    ]);
  }

  /**
   * Names every switch, whether it was made or not. In a browser without special rights and with
   * hasHints off, two of the four have no row, so two messages remain.
   */
  onQuestionSettings(): void {
    const { parts } = this;
    const tracking = 'profile.item.tracking.option.locationTracking';
    this.explain([
      ['profile.group.inapp.title', 'profile.help.inapp.notification.text', parts.get('inAppNotification')],
      [
        'profile.inapp.toggle.notificationSound',
        'profile.help.inapp.notification.sound.text',
        parts.get('inAppNotificationSound'),
      ],
      [tracking, `${tracking}.text`, parts.get('locationTracking')],
      ['profile.toggle.hints', 'profile.help.hints.text', parts.get('demo')],
    ]);
  }

  /** What isn't there needs no word. */
  private explain(hints: [title: string, text: string, target?: Component | HTMLElement | null, highlight?: string][]) {
    // An entry with a target becomes one message, an entry without one becomes none, and the order
    // is kept. The texts are looked up here, so callers pass keys.
    const messages = hints.flatMap(([title, info, el, highlight]): InstructionMessage[] =>
      el ? [{ title: { text: text(title) }, text: textMarkup(info), showByEl: { el, highlight } }] : [],
    );
    // Used where a hint sets no highlight of its own; of the hints above, only the question mark
    // does, with 'mask'.
    const defaults = { highlight: 'box', ui: 'confirm' } as const;
    dispatch({ controller: 'controllerInstructions', action: 'showMessages', messages, defaults });
  }

  // ---------------------------------------------------------------------------------------------- other pages

  /** It is marked for a moment when the user comes back. */
  private createRow(id: string, label: string, image: string, open: () => void): TextFieldOption {
    return TextFieldOption.create({
      id,
      label: text(label),
      image: { img: getImageUrl(image), mask: true },
      hasNarrow: true,
      // The row is marked before the next page opens, so the mark is already set when the user
      // returns.
      handler: () => {
        this.setActiveElement(id);
        open();
      },
    });
  }
}

// Runs on import; from then on the page can be opened by its name.
registerView('panelProfile', ViewProfile);
