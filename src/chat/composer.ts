import './composer.css';
import type { Button } from '../base/button.ts';
import type { Code } from '../base/code.ts';
import type { ComponentEvents } from '../base/component.ts';
import { Container } from '../base/container.ts';
import { ItemIcon } from '../components/item-icon.ts';
import { chooseFile } from '../components/pictures/file-upload.ts';
import { checkDemo } from '../core/demo-guard.ts';
import { device } from '../core/device/device.ts';
import { MOST_LETTERS } from '../core/text-lengths.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { ImageClass } from '../model/image.ts';
import { createBarButton } from '../toolkit/bar-button.ts';
import { TextAreaField } from '../toolkit/text-area.ts';

const MOST_LINES = 6;

export interface ComposerEvents extends ComponentEvents {
  sendtext: [text: string];
  sendpicture: [picture: ImageClass];
  /** What isn't sent yet. */
  draft: [text: string];
}

/** Words that weren't sent. What was typed meanwhile follows them. */
export function joinWritten(written: string, draft?: string): string {
  return [written, draft].filter(Boolean).join('\n');
}

/** The bar below a conversation: a picture, a text that the field grows with, and the button that sends it. */
export class Composer extends Container {
  declare readonly Events: ComposerEvents;
  override cls = 'chatEl';
  override dock = 'bottom' as const;
  /** What was written and not sent. */
  draft = '';
  /** Of the item that the conversation is about; 0 between two people. */
  itemCode: Code = 0;
  iconOptions!: ItemIcon;
  messageFieldForSheet!: TextAreaField;
  submitButton!: Button;

  protected override initComponent(): void {
    super.initComponent();
    this.iconOptions = this.createPictureButton();
    this.messageFieldForSheet = TextAreaField.create({
      cls: 'ux-message-board',
      ariaLabel: text('chat.message.placeholder'),
      placeHolder: text('chat.message.placeholder'),
      autoCapitalize: true,
      maxRows: MOST_LINES,
      maxLength: MOST_LETTERS.message,
      showMaxLengthIndicator: false,
      value: this.draft,
    });
    this.messageFieldForSheet.input.dir = 'auto';
    this.messageFieldForSheet.addListener('keyup', () => this.onTyped());
    let written = '';
    this.submitButton = createBarButton('button_send_chat.png', text('send'), () => this.onSubmitMessage(written));
    this.submitButton.addCls('submitButton');
    // The handler runs a moment later, when the user may have begun to type what comes next.
    this.submitButton.addListener('beforetap', () => {
      ({ written } = this);
      this.setText('');
    });
    this.add(this.iconOptions, this.messageFieldForSheet, this.submitButton);
    this.onTyped();
  }

  private createPictureButton(): ItemIcon {
    const button = ItemIcon.create({
      cls: 'uploadButton',
      size: 44,
      mask: getImageUrl('buttonUpload.png'),
      ariaLabel: text('app.demo.viewMessages1.title'),
      isEdit: true,
      showImageOnChange: false,
      textOver: false,
      clickFunction: () => {
        // In a browser, a file field lies over the button.
        if (device.deviceReady) chooseFile({ callback: (picture) => this.onSubmitPicture(picture) });
      },
    });
    button.addListener('change', (picture) => this.onSubmitPicture(ImageClass.from(picture)));
    return button;
  }

  get written(): string {
    return this.messageFieldForSheet.getValue().trim();
  }

  takeBack(written: string): void {
    this.setText(joinWritten(written, this.messageFieldForSheet.getValue()));
  }

  private setText(value: string): void {
    this.messageFieldForSheet.setValue(value);
    this.onTyped();
  }

  private onTyped(): void {
    const value = this.messageFieldForSheet.getValue();
    this.submitButton.setDisabled(!this.written);
    this.fireEvent('draft', value);
  }

  private onSubmitMessage(written: string): void {
    if (checkDemo(false, this.itemCode)) this.takeBack(written);
    else this.fireEvent('sendtext', written);
  }

  private onSubmitPicture(picture: ImageClass): void {
    if (!checkDemo(false, this.itemCode)) this.fireEvent('sendpicture', picture);
  }
}
