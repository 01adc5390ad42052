/*
 * Shows a text area and sends what is written there, together with a type and optional parameters
 * from the view configuration. The Send button follows hasUnsavedValues(), which compares the text
 * with the one that arrived last. onSaveAction() either sends directly or, for the word
 * "bugreport", asks first and then sends the client's settings instead. Both ways end in
 * sendFeedback(), whose callback reports the result and brings the button up to date.
 */
import './feedback.css';
import { Button } from '../base/button.ts';
import { Component } from '../base/component.ts';
import type { MarkupValue } from '../base/markup.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { dispatch } from '../base/registry.ts';
import { registerView } from '../base/views.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { tellFailure } from '../core/failures.ts';
import { maskNamed } from '../core/secrets.ts';
import { text, textMarkup } from '../core/texts.ts';
import { tellUnanswered } from '../core/unanswered.ts';
import { sendEventTracking } from '../core/usage.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { Panel } from '../toolkit/panel.ts';
import { TextAreaField } from '../toolkit/text-area.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';

/**
 * Tells the type checker which class belongs to the name; the registration at the end does the
 * same at run time.
 */
declare module '../base/views.ts' {
  interface Views {
    panelFeedback: ViewFeeback;
  }
}

const LONGEST = 500;
const QUESTION_DELAY = 300;

/** A few words to those who look after the service. Whoever writes only "bugreport" sends his settings. */
export class ViewFeeback extends Panel {
  override cls = 'feedbackScreen';
  override scroll = 'vertical' as const;
  /**
   * With "declare" only the inherited type is narrowed. An ordinary field could reset the
   * inherited value to undefined when the instance is built.
   */
  declare viewConfig: ViewConfig & {
    /** Stands above the text. */
    info?: MarkupValue;
    type?: string;
    additionaParams?: object;
  };
  /**
   * Exists only once initComponentContent() has run; hasUnsavedValues() and onSaveAction() rely on
   * it.
   */
  private itemInfo!: TextAreaField;
  /** The text that has arrived last. */
  private sent = '';
  private sendButton!: Button;

  protected override initComponent(): void {
    super.initComponent();
    this.sendButton = Button.create({
      text: text('send'),
      ui: 'confirm',
      hidden: true,
      handler: () => this.onSaveAction(),
    });
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [this.sendButton],
        titleBottom: text('feedback'),
      }),
    );
    sendEventTracking({ page: 'feedback' });
  }

  override initComponentContent(): void {
    this.itemInfo = TextAreaField.create({
      name: 'feedback',
      placeHolder: text('settings.feedback.textaera.placeholder'),
      maxLength: LONGEST,
      autoCapitalize: true,
      useClearIcon: true,
    });
    this.itemInfo.addListener({ keyup: () => this.initSaveButton(), change: () => this.initSaveButton() });
    // Only a missing info falls back to the usual text; an empty string is kept.
    const info = this.viewConfig.info ?? textMarkup('settings.feedback.info');
    this.add(Component.create({ cls: 'feedbackInfo', html: info }), FieldSet.create({ items: [this.itemInfo] }));
    super.initComponentContent();
  }

  override onViewActivated(): void {
    super.onViewActivated();
    this.itemInfo.focus();
  }

  /** It is there as long as there is something to send. */
  private initSaveButton(): void {
    this.sendButton.setVisible(this.hasUnsavedValues(), false);
  }

  override hasUnsavedValues(): boolean {
    // After "Why?" has arrived the button goes, and typing "Why??" brings it back.
    return this.itemInfo.getValue() !== this.sent;
  }

  // -------------------------------------------------------------------------------------------------- sending

  override onSaveAction(): boolean {
    const { type = 'Feedback', additionaParams } = this.viewConfig;
    const feedback = this.itemInfo.getValue();
    // Set before the ways part, so every outcome has to take it back: the answer to the request,
    // or a refusal in askForSettings().
    this.sendButton.setLoading(true);
    // The whole text has to be the word: " BugReport " matches, while "bugreport: it hangs" is
    // sent as ordinary feedback.
    if (feedback.trim().toLowerCase() === 'bugreport') this.later(QUESTION_DELAY, () => this.askForSettings());
    else this.sendFeedback({ feedback, type, additionalParams: additionaParams && JSON.stringify(additionaParams) });
    return true;
  }

  private askForSettings(): void {
    alert({
      title: text('settings.feedback.bugreport.alert.title'),
      msg: text('settings.feedback.bugreport.alert.text'),
      returnFunction: {
        fn: (answer) => {
          // The type and the parameters of the view configuration are not used here; the report
          // goes out under a type of its own.
          if (answer === 'yes') this.sendFeedback({ feedback: describeSettings(), type: 'Bugreport' });
          else this.sendButton.setLoading(false);
        },
      },
    });
  }

  private sendFeedback(params: { feedback: string; type: string; additionalParams?: string }): void {
    // Kept from the moment of sending, because the text may change before the answer comes. For a
    // bug report this is the word that was typed, not the settings.
    const written = this.itemInfo.getValue();
    this.showSaving(true, this.sendButton);
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'bin/feedback',
      commonUrl: true,
      params: { ...params, userCode: App.config.myUserCode },
      callbackFunction: (answer) => {
        const { success } = answer;
        // Whoever has left the screen believes that it has arrived.
        if (!success && this.isLeft) tellFailure(answer, { reason: text('unanswered.msg'), form: this });
        else if (!success) tellUnanswered();
        // Comes after the failure has been told, which must happen even without a screen;
        // everything below needs the fields and the button.
        if (this.isDestroyed) return;
        this.showSaving(false, this.sendButton);
        // The sent text stays as it was, so the button remains and the same message can be tried
        // again.
        if (!success) return;
        alert({ title: text('settings.feedback.alert.title'), msg: text('settings.feedback.alert.success.message') });
        // Must be set before initSaveButton() compares it with the field.
        this.sent = written;
        this.initSaveButton();
      },
    });
  }
}

/** The client's settings, without any that let somebody in. */
function describeSettings(): string {
  // The replacer also visits nested objects, and a property for which it returns undefined is left
  // out. So mandant.apiKey goes because its name ends in "key", and so does a value that
  // maskNamed() would change.
  return JSON.stringify(App.config, (name, value) =>
    /key$/i.test(name) || maskNamed(name, value) !== value ? undefined : value,
  );
}

registerView('panelFeedback', ViewFeeback);
