/*
 * Shows a floating copy button at a tapped message text and, when the button is used, hands the
 * text of the message shown last to the device.
 */
import type { GestureEvent } from '../base/gestures.ts';
import { device } from '../core/device/device.ts';
import { getStartOptions } from '../core/local-config.ts';
import { logError } from '../core/log.ts';
import { replaceLanguageText, text } from '../core/texts.ts';
import type { UserChatModel } from '../model/list-records.ts';
import { FloatingSelection } from '../toolkit/floating-selection.ts';

/** Copies a message on a phone. In a browser its text can be marked and copied as anywhere. */
export class CopyPanel {
  private panel?: FloatingSelection;
  private record?: UserChatModel;

  show(record: UserChatModel | undefined, { target }: GestureEvent): void {
    const el = (target as Element).closest('.message-text');
    if (!record?.data.text || !el) return;
    if (!device.deviceReady && !getStartOptions().dev) return;
    this.record = record;
    // The panel is created once and then reused: its button reads the stored record only when
    // tapped, so replacing the record is enough for the next message.
    this.panel ??= FloatingSelection.create({
      cls: 'copySelection',
      buttons: [{ label: text('copy'), tapFunction: () => void this.copy() }],
    });
    this.panel.showBy(el);
  }

  private async copy(): Promise<void> {
    const { compressText, text: written = '', fromUserName = '' } = this.record?.data ?? {};
    // The parts of compressText are joined with a blank line between them; the plain text counts
    // only when compressText is null or undefined.
    const whole = (compressText ?? [written]).join('\n\n');
    try {
      await device.copyText(replaceLanguageText(whole, { userName: fromUserName }));
    } catch (error) {
      logError('Cannot copy text', String(error));
    }
  }

  destroy(): void {
    this.panel?.destroy();
  }
}
