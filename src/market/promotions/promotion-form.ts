/*
 * Builds a form around a single promotion record that lives in the view configuration. Typing,
 * picking a picture, choosing a status or moving the position writes straight into that record, so
 * saving and previewing read the record and not the fields; only the picture for the link is taken
 * from its field. The preview opens with the same configuration object, which is how record and
 * pending uploads survive the way there and back. Saving compiles the link anew, sends the record
 * and then adapts the button, the status field and the delete row to what the record has become.
 */
import '../../components/record-form.css';
import './promotion-form.css';
import { Button } from '../../base/button.ts';
import { Component } from '../../base/component.ts';
import { dispatch, lookup } from '../../base/registry.ts';
import { openView, preloadViews, registerView } from '../../base/views.ts';
import { PositionPicker } from '../../components/map/position-picker.ts';
import { isShown, type PictureEntry, type StoredPicture } from '../../components/pictures/picture-entry.ts';
import { PictureLib } from '../../components/pictures/picture-strip.ts';
import { TemporaryUploads } from '../../components/pictures/temporary-uploads.ts';
import { sendForm } from '../../components/send-entry.ts';
import { alert } from '../../core/alert.ts';
import { App } from '../../core/app.ts';
import type { Answer, PromotionStatus, TextsAnswer } from '../../core/protocol.ts';
import { MOST_LETTERS } from '../../core/text-lengths.ts';
import { prepareTextForPrinting, text } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import {
  ACTIVE,
  AD,
  AdHelper,
  DECLINED,
  DELETED,
  EVERYWHERE,
  IN_REVIEW,
  PAUSED,
  PromotionDetailsModel,
  RADII,
} from '../../model/promotion.ts';
import type { ClientAnswer } from '../../net/request.ts';
import { createBackButton } from '../../toolkit/bar-button.ts';
import { FieldSet } from '../../toolkit/field-set.ts';
import { TextFieldOption } from '../../toolkit/option-row.ts';
import { Panel } from '../../toolkit/panel.ts';
import { SelectField } from '../../toolkit/select-field.ts';
import { TextAreaField } from '../../toolkit/text-area.ts';
import { TextField } from '../../toolkit/text-field.ts';
import { Toolbar } from '../../toolkit/title-toolbar.ts';
import type { AdsViewConfig } from './ads-view.ts';
import { isExplained } from './promotion-request.ts';

/**
 * Only the type checker uses this entry, which ties the view's name to its class. The name becomes
 * known at run time through the registration at the end.
 */
declare module '../../base/views.ts' {
  interface Views {
    panelPromotion: ViewPromotion;
  }
}

/**
 * The configuration is more than input: the form writes its record, its uploads and later the
 * preview's data back into it.
 */
interface PromotionFormConfig extends Partial<AdsViewConfig> {
  /** A new one is made without it. It lives here, so that it survives the way to the preview and back. */
  formValues?: PromotionDetailsModel;
  isNew?: boolean;
  /** Opened by whoever looks after the service, from the list of everybody's promotions. */
  superUser?: boolean;
  /**
   * Kept beside the record for the same reason: pictures that wait for saving have to outlast this
   * view.
   */
  uploads?: TemporaryUploads;
}

/**
 * These fields hold plain typed text, so one pair of creators and one listener serve them all.
 * Status, picture and position have their own value types and write to the record themselves.
 */
type TypedField = 'title' | 'message' | 'plugin' | 'pictureText' | 'buttonText' | 'buttonLink';

/** Fields that can hold the key of a text in place of a text: "appres:link.app.iOS". */
const WITH_KEYS = ['buttonText', 'pictureText', 'buttonLink'] as const;

/** Makes a promotion or changes one: what it says, where a tap leads, and where it is shown. */
export class ViewPromotion extends Panel {
  override cls = 'ux-form background_nomask recordForm promotionForm';
  override scroll = 'vertical' as const;
  declare viewConfig: Panel['viewConfig'] & PromotionFormConfig;

  input_title!: TextField;
  input_picture!: PictureLib;
  input_buttonText!: TextField;
  input_buttonLink!: TextAreaField;
  input_position!: PositionPicker;
  /**
   * The same object as viewConfig.formValues, not a copy. Replacing it here alone would cut the
   * form off from what the preview works on.
   */
  private record!: PromotionDetailsModel;
  private uploads!: TemporaryUploads;
  private saveButton!: Button;
  private status!: SelectField;
  private previewRow!: TextFieldOption;
  private deleteRow!: TextFieldOption;

  /**
   * Record and uploads are made only if the configuration has none, and are stored back into it.
   * Opened again with the same configuration, the form continues with the values typed before.
   * Both must be in place before the button is made, since its text depends on the record.
   */
  protected override initComponent(): void {
    super.initComponent();
    const { viewConfig } = this;
    viewConfig.formValues ??= createRecord();
    viewConfig.uploads ??= new TemporaryUploads();
    this.record = viewConfig.formValues;
    this.uploads = viewConfig.uploads;
    this.saveButton = Button.create({
      text: text(this.record.isNew() ? 'create' : 'save'),
      ui: 'confirm',
      handler: () => this.onSaveAction(),
    });
    this.addDocked(
      Toolbar.create({
        left: [createBackButton(() => this.onBackAction())],
        right: [this.saveButton],
        titleBottom: text('promo.list.promo.title'),
      }),
    );
    // Preloading is only a head start, so its failure is swallowed; without the catch it would
    // surface as an unhandled rejection.
    sendEventTracking({ page: 'about' });
    // The preview works without a connection, too. What can't be loaded now is asked for when it is shown.
    preloadViews(['panelAds', 'panelSheetColorPicker']).catch(() => {});
  }

  // --------------------------------------------------------------------------------------------------- the fields

  override initComponentContent(): void {
    // This is the user's own right, while viewConfig.superUser tells how the form was opened. A
    // super user who opens a promotion without that option gets the plugin field, but only the two
    // ordinary status choices.
    const { superUser } = App.config;
    this.input_title = this.createText('title', { label: text('promo.add.title.label'), required: true });
    this.status = this.createStatus();
    this.input_picture = this.createPicture();
    const plugin = superUser ? [this.createText('plugin', { label: 'Plugin' })] : [];
    const pictureText = this.createArea('pictureText', text('promo.add.fototext.label'));
    // The options are spread last in createText, so an explicit undefined overrides the usual
    // maximum and leaves a super user's button text without one. That gives room for the key of a
    // text.
    this.input_buttonText = this.createText('buttonText', {
      label: text('promo.add.buttontext.label'),
      required: true,
      maxLength: superUser ? undefined : MOST_LETTERS.promotionTitle,
    });
    this.input_buttonLink = this.createArea('buttonLink', text('promo.add.link'));
    // It has no autoRemoveClick, unlike the delete row, because the mark depends on how the
    // preview goes. onPreviewAction takes it off itself.
    this.previewRow = TextFieldOption.create({
      id: 'promotionPreview',
      label: text('preview'),
      hasNarrow: true,
      handler: () => this.onPreviewAction(),
    });
    this.input_position = this.createPosition();
    this.deleteRow = TextFieldOption.create({
      label: text('promo.add.delete.label'),
      centered: true,
      ui: 'decline',
      autoRemoveClick: true,
      handler: () => this.onDeleteAction(),
    });
    const content = [this.input_picture, ...plugin, pictureText, this.input_buttonText, this.input_buttonLink];
    this.add(
      ...this.createMessage(),
      FieldSet.create({ items: [this.input_title, this.status] }),
      FieldSet.create({ items: [...content, this.previewRow] }),
      FieldSet.create({ items: [this.input_position] }),
      FieldSet.create({ items: [this.deleteRow] }),
    );
    // Comes after the status field and the delete row are created, since it shows or hides both of
    // them.
    this.showState();
    super.initComponentContent();
  }

  /** What depends on whether the promotion is saved, and on who decides on it. */
  private showState(): void {
    // Called when the form is built and again after saving, so everything is derived from the
    // record anew. A paused promotion shows its owner the status field; one in review or declined
    // hides it, because the owner can't choose his way out of these states. Super users who came
    // from the list of everybody see it in each state.
    const { status } = this.record.data;
    const isDecided = status !== IN_REVIEW && status !== DECLINED;
    this.saveButton.setText(text(this.record.isNew() ? 'create' : 'save'));
    this.deleteRow.setVisible(!this.record.isNew());
    this.status.setValue(status);
    this.status.setVisible(this.viewConfig.superUser === true || isDecided);
  }

  /**
   * Whoever decides on promotions can write the message, even while it is empty. The owner only
   * reads it, and without a message the whole set is left out.
   */
  private createMessage(): Component[] {
    const { message } = this.record.data;
    if (this.viewConfig.superUser) {
      return [FieldSet.create({ items: [this.createArea('message', text('promo.add.message'))] })];
    }
    if (!message) return [];
    const html = prepareTextForPrinting(message);
    const title = text('app.menu.messages', [text('app.name')]);
    return [FieldSet.create({ title, items: [Component.create({ cls: 'promotionMessage', html })] })];
  }

  /**
   * The options come after the defaults, so a caller can replace the maximum length. The starting
   * value is taken from the record, which brings back earlier input on return from the preview.
   */
  private createText(name: TypedField, options: { label: string; required?: boolean; maxLength?: number }): TextField {
    const field = TextField.create({
      name,
      maxLength: MOST_LETTERS.promotionTitle,
      value: this.record.get(name),
      ...options,
    });
    return this.takeTyped(name, field);
  }

  private createArea(name: TypedField, label: string): TextAreaField {
    const value = this.record.get(name);
    return this.takeTyped(name, TextAreaField.create({ name, label, maxLength: MOST_LETTERS.promotionText, value }));
  }

  /**
   * Copies the field's value into the record on every key and on change; the second catches input
   * that comes without a key, such as pasting. Saving relies on this, as it doesn't collect the
   * values from the fields.
   */
  private takeTyped<F extends TextField>(name: TypedField, field: F): F {
    const take = (): void => this.record.set(name, field.getValue());
    field.addListener({ keyup: take, change: take });
    return field;
  }

  /**
   * An owner can only switch between active and paused. A record in another state has no matching
   * choice here, which is why showState hides the field then.
   */
  private createStatus(): SelectField {
    const choices = this.viewConfig.superUser ? [ACTIVE, PAUSED, IN_REVIEW, DECLINED] : [ACTIVE, PAUSED];
    const options = choices.map((value) => ({ text: text(`promo.list.status.${value}`), value }));
    const field = SelectField.create({ name: 'status', label: text('promo.add.status'), options });
    field.addListener('change', (_field, value) => this.record.set('status', value));
    return field;
  }

  private createPicture(): PictureLib {
    const field = PictureLib.create({
      label: text('item.edit.changePhoto'),
      viewConfig: {
        uploads: this.uploads,
        postParams: { client: 'promotion' },
        myPictureSheetOptions: { limit: 1 },
        // A picture that was taken away counts as none.
        callback: (pictures) => this.record.set('picture', pictures.filter(isShown)),
      },
    });
    // The record holds either the stored form of the picture, a string, or the list that the
    // callback above has put there. The second case occurs on return from the preview, so both
    // have to be accepted.
    field.importPictures(this.record.data.picture as string | (StoredPicture | PictureEntry)[], 'kvi/ad/');
    return field;
  }

  private createPosition(): PositionPicker {
    const { position, positionRadius } = this.record.data;
    const options = RADII.map((value) => ({ text: `${value} km`, value }));
    // An owner whose promotion is already shown everywhere keeps this choice, as the current
    // radius would otherwise be missing from the options.
    if (App.config.superUser || positionRadius === EVERYWHERE)
      options.push({ text: text('visibility.universe'), value: EVERYWHERE });
    // Without a limited radius no position is needed. The rule is set here for the opening value
    // and again at each change of the radius, so switching back to a number of kilometres makes
    // the position count again.
    this.record.disableValidation('position', positionRadius === EVERYWHERE);
    return PositionPicker.create({
      viewConfig: {
        position: position || undefined,
        radius: { options, value: positionRadius },
        onPositionChange: (chosen) => this.record.set('position', chosen),
        onRadiusChange: (radius) => {
          this.record.set('positionRadius', radius);
          this.record.disableValidation('position', radius === EVERYWHERE);
        },
      },
    });
  }

  // ------------------------------------------------------------------------------------------------------ the preview

  private onPreviewAction(): void {
    // Checks just what the preview needs. A missing title or position doesn't stand in the way
    // here.
    if (!this.validateForm(['picture', 'buttonText', 'buttonLink'])) {
      this.previewRow.removeClicked();
      return;
    }
    this.setActiveElement(this.previewRow.id);
    // Texts given as keys must be fetched first, as the preview would show the keys themselves.
    // With none of them the preview opens at once, without a request.
    const named = WITH_KEYS.filter((name) => this.record.data[name].includes('appres:'));
    if (named.length === 0) {
      this.showPreview(this.record);
      return;
    }
    this.previewRow.setLoading(true);
    // The part behind the colon is the key: "appres:link.app.iOS" asks for "link.app.iOS".
    const keys = named.map((name) => this.record.data[name].split(':')[1]);
    dispatch({
      controller: 'controllerApp',
      action: 'send',
      url: 'appData',
      params: { action: 'appRes', keys: JSON.stringify(keys) },
      callbackFunction: (answer) => {
        // The user may have gone elsewhere while the texts were on their way; a preview opening
        // now would pull him out of there.
        if (this.isLeft) return;
        this.previewRow.setLoading(false).removeClicked();
        const { success, values = [] } = answer as TextsAnswer;
        // The answers carry no names and are matched by position, so the keys must be sent in the
        // order of the named fields.
        const texts = Object.fromEntries(named.map((name, index) => [name, values[index]]));
        // The fetched texts go into a copy. The form's record keeps its keys, and these are what
        // gets saved.
        if (success) this.showPreview(this.record.copy(texts));
      },
    });
  }

  /** The preview gets this form's own configuration: the colours that are chosen there are those of the record. */
  showPreview(record: PromotionDetailsModel): void {
    // Only the compiled data comes from the given record, which may be a copy with fetched texts.
    // The configuration still carries the form's own record as formValues.
    const { viewConfig } = this;
    viewConfig.preview = { edit: true };
    viewConfig.data = AdHelper.compileLink(AD, record, this.getPicture());
    openView('panelAds', viewConfig as AdsViewConfig, { history: this.getHistory() });
  }

  /**
   * Undefined as long as no picture is chosen; there is at most one that matters, the first.
   */
  private getPicture() {
    return this.input_picture.getPictures()[0]?.selectImage;
  }

  // ----------------------------------------------------------------------------------------------------------- saving

  override hasUnsavedValues(): boolean {
    return this.record.dirty;
  }

  override onSaveAction(): boolean {
    if (!super.onSaveAction()) return false;
    const { record, uploads, insertId } = this;
    // Must be read before sending, because the record's status can be another one once the answer
    // is there. A new record starts in review but doesn't count as waiting yet, so its first
    // saving is announced.
    const wasInReview = !record.isNew() && record.data.status === IN_REVIEW;
    // The link is derived from the other fields and the picture, so it is compiled again at each
    // saving; otherwise it would still describe the state before the last changes.
    record.data.link = AdHelper.compileLink(AD, record, this.getPicture()).link;
    record.data.changedFields = record.getChangedFields();
    // Tells the owner once that his promotion now waits for a decision. Creating one shows the
    // message, while saving one that was already in review doesn't repeat it.
    const tellReview = ({ success }: Answer): void => {
      const isToReview = success && !wasInReview && record.data.status === IN_REVIEW;
      if (!isToReview || this.viewConfig.superUser) return;
      alert({ title: text('promo.list.status.2'), msg: text('promo.add.saved.text') });
    };
    sendForm(this, {
      send: (onAnswer) => {
        const callback = (answer: ClientAnswer): void => {
          tellReview(answer);
          onAnswer(answer);
        };
        lookup('controllerAds').save({ data: record, uploads, insertId, view: this, callback });
      },
      button: this.saveButton,
      isExplained,
      // A first saving can turn "create" into "save" and bring up the delete row.
      onDone: () => this.showState(),
    });
    return true;
  }

  /**
   * An active promotion isn't deleted at the first tap: the sheet offers pausing as the milder
   * way. In any other state the deletion is sent at once.
   */
  private onDeleteAction(): void {
    const { status } = this.record.data;
    if (status !== ACTIVE) {
      this.changeStatus(DELETED);
      return;
    }
    const elements = [
      { text: text('promo.add.delete.label'), ui: 'decline', handler: () => this.changeStatus(DELETED) },
      { text: text('promo.list.status.pause'), handler: () => this.changeStatus(PAUSED) },
    ];
    dispatch({ controller: 'controllerViews', action: 'showOptionSheet', config: { cancel: true, elements } });
  }

  /**
   * The form closes only when the change succeeded and the user is still here. The record's state
   * is reset before going back, because hasUnsavedValues goes by the record's dirty flag.
   */
  changeStatus(status: PromotionStatus): void {
    dispatch({
      controller: 'controllerAds',
      action: 'changeStatus',
      promoCode: this.record.data.promoCode,
      status,
      callback: ({ success }) => {
        if (!success || this.isLeft) return;
        this.record.resetState();
        this.onBackAction();
      },
    });
  }
}

/**
 * The starting status is in review, so an owner sees no status field while creating. The colours
 * are only a start and can be changed in the preview.
 */
function createRecord(): PromotionDetailsModel {
  return new PromotionDetailsModel({
    promoCode: -1,
    userCode: App.config.myUserCode,
    buttonBGColor: '#a0db4c',
    buttonColor: '#ffffff',
    pictureTextColor: '#ffffff',
    status: IN_REVIEW,
  });
}

// Runs on import: the name can be opened only after this module has been loaded.
registerView('panelPromotion', ViewPromotion);
