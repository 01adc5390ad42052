import type { Component } from '../base/component.ts';
import type { MarkupValue } from '../base/markup.ts';

/** "confirm" is the usual look, "decline" that of a warning, "alert" that of a failure. */
export type MessageStyle = 'confirm' | 'decline' | 'alert';

/** One alert, question, hint or form of the queue that shows them one at a time. Strings are shown as text. */
export interface InstructionMessage {
  title?: { text: MarkupValue; ui?: MessageStyle };
  text?: MarkupValue;
  /** What the message points at; without it, it stands in the middle. */
  showByEl?: MessageTarget | false;
  /** Shown once on this device, and only while the user wants hints unless `force` says otherwise. */
  instructionKey?: string | { key: string; version?: string; force?: boolean };
  /** Stays when the screen changes, and pushes waiting messages aside. */
  force?: boolean;
  /** What `hideMessage` knows it by. */
  messageId?: string | number;
  /** Without buttons there is one, "OK". */
  buttonConfig?: MessageButton | MessageButton[];
  hasOKButton?: boolean;
  /** false: a button leaves the message open. */
  autoHide?: boolean;
  /** false: a tap beside the message leaves it open. */
  hideOnMaskTap?: boolean;
  /** false: the screen behind can be used. */
  useMask?: boolean;
  items?: Component[];
  /** A text area below the text. */
  textbox?: boolean | { maxLength?: number; placeHolder?: string };
  /** Rows to choose from: the configuration of the panel's list, and what it calls. */
  list?: object;
  cls?: string;
  /** Where the message lies, when that isn't the page: a map that fills the screen. */
  renderTo?: HTMLElement;
  /** Runs when the message's turn has come. */
  beforeShow?: () => void;
  onCreateCallback?: (panel: Component) => void;
}

export type TargetElement = Component | HTMLElement;

export type MessageTarget =
  | TargetElement
  | {
      el: TargetElement;
      highlight?: string;
      offsets?: { top?: number; right?: number; bottom?: number; left?: number };
    }
  | { fn: () => TargetElement | null | undefined; highlight?: string };

export interface MessageButton {
  text: MarkupValue;
  ui?: MessageStyle;
  cls?: string;
  name?: string;
  disabled?: boolean;
  callback?: (panel: Component) => void;
}

/** What holds for the messages of a call that don't say it themselves. */
export interface MessageDefaults {
  highlight?: string;
  offsets?: { top?: number; right?: number; bottom?: number; left?: number };
  ui?: MessageStyle;
  /** A disabled target is no reason to drop the message. */
  ignoreDisabled?: boolean;
}
