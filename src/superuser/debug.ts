/*
 * Gathers tools for looking into the running client, for choosing the server and for starting
 * checks on the service. Rows and buttons hand their work to the registry or to imported helpers,
 * and answers that are to be read go through writeOutput into the log and the output field. Some
 * switches change the running configuration, others are kept in the local one through keepOption.
 * From the moment the screen is ready, a timer keeps the time of the last synchronization up to
 * date.
 */
import './super-user.css';
import './debug.css';
import { Button } from '../base/button.ts';
import type { Component } from '../base/component.ts';
import { markup } from '../base/markup.ts';
import { dispatch, lookup } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { alert } from '../core/alert.ts';
import { App, page, type StartOptions } from '../core/app.ts';
import { getNiceTime } from '../core/dates.ts';
import { getLocalConfig, getStartOptions, setLocalConfig } from '../core/local-config.ts';
import { logDebug, logObject } from '../core/log.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { TextAreaField } from '../toolkit/text-area.ts';
import { TextField } from '../toolkit/text-field.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { ToggleField, type ToggleValue } from '../toolkit/toggle.ts';
import { evaluate } from './evaluate.ts';
import { runTest, splitItems } from './maintenance.ts';
import { seeAs } from './see-as.ts';
import { createServerFields } from './server-choice.ts';

declare module '../base/views.ts' {
  interface Views {
    panelDebug: ViewDebug;
  }
}

const TICK = 1000;
/**
 * The timeout of the two push requests. The other checks pass none of their own.
 */
const LONG = 120_000;

/** For those who look after the service: what this client does, and checks that the service runs. */
export class ViewDebug extends Panel {
  override cls = 'superUserScreen debugScreen';
  override scroll = 'vertical' as const;
  /**
   * This field and the output are assigned while the content is built, so code that uses them has
   * to run after initComponentContent.
   */
  private lastSync!: TextField;
  private output!: TextAreaField;

  protected override initComponent(): void {
    super.initComponent();
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        titleTop: 'Korvalta',
        titleBottom: 'Debug',
      }),
    );
  }

  override initComponentContent(): void {
    this.output = TextAreaField.create({ name: 'output', ariaLabel: 'Output', cls: 'debugOutput', readOnly: true });
    this.add(
      FieldSet.create({ title: 'Debug', items: this.createClientRows() }),
      FieldSet.create({ title: 'Debug', cls: 'debugServers', items: createServerFields() }),
      ...this.createButtons(),
      FieldSet.create({ title: 'Output', items: [this.output] }),
      createButton('Clear output', () => this.clearOutput()),
    );
    super.initComponentContent();
  }

  /**
   * The refreshing starts here, when lastSync has been created, and then goes on by itself.
   */
  override onViewReady(): void {
    super.onViewReady();
    this.showLastSync();
  }

  /** Once a second, as long as the screen is shown. */
  private showLastSync(): void {
    // This ends the chain. Without it a closed screen would go on planning a next run.
    if (this.isGone) return;
    const { syncedAt } = lookup('TreeStore');
    // Before the first synchronization there is no time to write, and the field stays empty.
    this.lastSync.setValue(syncedAt ? getNiceTime(syncedAt, undefined, 2, true) : '');
    // Each run plans just the next one after its own work is done, so runs cannot pile up.
    this.later(TICK, () => this.showLastSync());
  }

  // ---------------------------------------------------------------------------------------------- this client

  private createClientRows(): Component[] {
    const { config } = App;
    this.lastSync = TextField.create({ label: 'Last sync', readOnly: true, useClearIcon: false });
    return [
      this.lastSync,
      createInput('Print', showValue),
      createInput('Info', seeAs),
      createToggle('HoldOnStartup', page.config.holdOnStartup || getStartOptions().holdOnStartup, (value) =>
        keepOption({ holdOnStartup: value === 1 }),
      ),
      createToggle('Logging active', config.loggingActivated, (value) => {
        // Changes the running configuration alone, unlike HoldOnStartup above, which is kept
        // through keepOption.
        config.loggingActivated = value === 1;
      }),
      createInput('Logging limit', setLoggingLimit, { inputType: 'tel', value: String(config.loggingLimit) }),
      this.createRow('Log', 'panelLog'),
      this.createRow('OfflineItems', 'panelOfflineItems'),
      createToggle('ItemTrack Log', getStartOptions().logTracking, (value) => keepOption({ logTracking: value === 1 })),
      this.createRow('Item Tracking', 'panelItemTracking'),
      TextFieldOption.create({
        label: 'Send logs',
        autoRemoveClick: true,
        handler: () => dispatch({ controller: 'controllerItemTracking', action: 'sendLogsToServer' }),
      }),
      createToggle('Push Test', false, (value) => this.switchPushTest(value)),
    ];
  }

  /**
   * The id is made from the name of the view, so panelLog gives debug-panelLog. The handler has to
   * build the same id for setActiveElement.
   */
  private createRow(label: string, view: 'panelLog' | 'panelOfflineItems' | 'panelItemTracking'): Component {
    return TextFieldOption.create({
      id: `debug-${view}`,
      label,
      hasNarrow: true,
      handler: () => {
        this.setActiveElement(`debug-${view}`);
        openView(view);
      },
    });
  }

  /**
   * The switch begins as off whenever the rows are built, as its first value is fixed and not
   * asked from the service. The answer to a change is written to the output.
   */
  private switchPushTest(value: ToggleValue): void {
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'appData',
      params: { action: 'setServerConfig', config: 'PUSH_TEST', value },
      timeout: LONG,
      requestCnt: false,
      callbackFunction: (answer) => this.writeOutput(logObject(answer)),
    });
  }

  // ---------------------------------------------------------------------------------------------- the service

  private createButtons(): Button[] {
    return [
      createButton('Welcome', () => runTest({ action: 'welcome' })),
      createButton('Statistics', () => this.onStatistics()),
      createButton('Split', (button) => this.onSplit(button)),
      createButton('BIN', (button) => this.print(button, 'bin')),
      createButton('Push Test', (button) => this.print(button, 'pushTest', LONG)),
      createButton('Fix Location', (button) => this.print(button, 'fixLocation')),
      createButton('Get Location From IP', (button) => this.onGetLoctionFromIP(button)),
      createButton('Server Info', (button) => this.print(button, 'serverInfo')),
    ];
  }

  /**
   * Serves the checks whose answer is printed as a whole. The button shows that it is loading
   * until the answer arrives, and the action names the check to run.
   */
  private print(button: Button, action: string, timeout?: number): void {
    button.setLoading(true);
    runTest({ action, timeout }, (answer) => {
      button.setLoading(false);
      this.writeOutput(logObject(answer));
    });
  }

  private onStatistics(): void {
    runTest({ action: 'stats' }, () => {
      // The answer itself is not printed. With the start option dev the browser's own dialog tells
      // that it has come, not the alert imported above.
      if (getStartOptions().dev) window.alert('done');
    });
  }

  private onSplit(button: Button): void {
    button.setLoading(true);
    // Lines are written as they come in, not gathered until the end. Using finally frees the
    // button after a failed run too.
    splitItems((line) => this.writeOutput(line)).finally(() => button.setLoading(false));
  }

  private onGetLoctionFromIP(button: Button): void {
    button.setLoading(true);
    lookup('MapHelper').getLocationFromIP((found) => {
      button.setLoading(false);
      // When no location is found, the word false is printed, so the output still shows that the
      // search has ended.
      this.writeOutput(found ? logObject(found) : 'false');
    });
  }

  // ----------------------------------------------------------------------------------------------- the output

  writeOutput(line: string): void {
    // Logging comes first because an answer may arrive after the screen was destroyed. It then
    // still reaches the log, while the field is left alone.
    logDebug(line);
    if (this.isDestroyed) return;
    // The line break goes before the line, so a and then b in an empty field give an empty line, a
    // and b.
    this.output.setValue(`${this.output.getValue()}\n${line}`);
    // Scrolls to the end, so that the newest line is in view.
    this.output.input.scrollTop = this.output.input.scrollHeight;
  }

  clearOutput(): void {
    this.output.setValue('');
  }
}

/**
 * The handler runs when the field loses focus, whether or not its value has changed, so it has to
 * cope with an empty text. The config is spread last and can replace the defaults.
 */
function createInput(label: string, onBlur: (value: string) => void, config: object = {}): TextField {
  const field = TextField.create<TextField>({ label, autoCapitalize: false, autoCorrect: false, ...config });
  field.addListener('blur', () => onBlur(field.getValue()));
  return field;
}

/**
 * An option that was not set is undefined and counts as off. Handlers get the toggle's own value
 * and compare it with 1 where they need a boolean.
 */
function createToggle(label: string, isOn: boolean | undefined, onChange: (value: ToggleValue) => void): ToggleField {
  const field = ToggleField.create({ label, value: isOn ? 1 : 0 });
  field.addListener('change', (_field, _thumb, value) => onChange(value));
  return field;
}

function createButton(text: string, handler: (button: Button) => void): Button {
  return Button.create({ text, cls: 'kv-button-big', handler });
}

function showValue(path: string): void {
  // The text is already masked by evaluate, and the same text goes to the log and into the dialog.
  const value = evaluate(path);
  logDebug(value);
  alert({ title: 'Eval says', msg: markup`<span class="debugResult">${value}</span>` });
}

/** What isn't a number changes nothing. */
function setLoggingLimit(value: string): void {
  // Leading digits are enough, so "50 lines" gives 50. "abc" gives NaN, which fails the comparison
  // below just as -5 does, while 0 is accepted.
  const limit = Number.parseInt(value, 10);
  if (limit >= 0) App.config.loggingLimit = limit;
}

function keepOption(option: StartOptions): void {
  // The options kept so far are read and written back along with the new one. Writing the new one
  // by itself would drop the others.
  setLocalConfig('vexa', { ...getLocalConfig<StartOptions>('vexa'), ...option });
}

registerView('panelDebug', ViewDebug);
