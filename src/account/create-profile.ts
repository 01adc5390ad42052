/*
 * Lets a user set name and picture, either on the way into the app or later to edit them. It keeps
 * two sets of values, the saved ones and those on the screen, and compares them to decide what is
 * sent, whether the save button shows and whether leaving would lose something. Saving goes to
 * controllerProfile, which has to call onStored before callback, because the button is updated in
 * the latter from the values set in the former. Afterwards an editor stays here, while a new user
 * goes on to the list or to suggestions.
 */
import './create-profile.css';
import { Button } from '../base/button.ts';
import { dispatch, lookup, registered } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { ItemIcon } from '../components/item-icon.ts';
import { chooseFile, type FileEntry, tellPicturesFailed } from '../components/pictures/file-upload.ts';
import { alert } from '../core/alert.ts';
import { App } from '../core/app.ts';
import { setAppStatus } from '../core/app-status.ts';
import { device } from '../core/device/device.ts';
import { getDemoConfig } from '../core/hints.ts';
import { UniversalLinks } from '../core/links.ts';
import type { UserConfig } from '../core/protocol.ts';
import { MOST_LETTERS } from '../core/text-lengths.ts';
import { text, textMarkup } from '../core/texts.ts';
import { getImageUrl, getUrl, URLHelper } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import { ImageClass } from '../model/image.ts';
import { User } from '../model/user.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { Panel } from '../toolkit/panel.ts';
import { TextField } from '../toolkit/text-field.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import type { ProfileData } from './profile-controller.ts';

declare module '../base/views.ts' {
  interface Views {
    panelCreateProfile: CreateProfile;
  }
}

/**
 * Half of it, 125, is the border radius, which makes the picture round.
 */
const PICTURE_SIZE = 250;

interface ProfileValues {
  name: string;
  /** The address of the picture that the user has, or one that he has just chosen. */
  picture?: string | ImageClass;
}

/** How the others see the user: a name and, if he likes, a picture. A new user begins here. */
export class CreateProfile extends Panel {
  override cls = 'createProfile';
  override scroll = 'vertical' as const;
  /** With `userObject` somebody edits the profile that he has. */
  declare viewConfig: Panel['viewConfig'] & { userObject?: UserConfig };
  /**
   * Read during construction, so App.config.userConfig has to be up to date before the view is
   * created.
   */
  private paramsOriginal = readProfile();
  /**
   * A shallow copy is enough, because the values are replaced and not altered in place.
   */
  private paramsModify = { ...this.paramsOriginal };
  private actionButton!: Button;
  private picture!: ItemIcon;
  private nameField!: TextField;

  /**
   * Decides between the two courses. An editor gets a back button, sees the save button only when
   * something differs and stays on the screen; anybody else has the button from the start and is
   * led on by it.
   */
  private get isEditing(): boolean {
    return this.viewConfig.userObject !== undefined;
  }

  protected override initComponent(): void {
    super.initComponent();
    this.actionButton = Button.create({
      text: text(App.config.appStatus === 2 ? 'save' : 'next'),
      ui: 'confirm',
      hidden: this.isEditing,
      handler: () => this.onNextAction(),
    });
    this.addDocked(
      Toolbar.create({
        left: this.isEditing ? [createBackButton(() => this.onBackAction())] : [],
        right: [this.actionButton],
        titleBottom: text('my.profile'),
      }),
    );
  }

  override initComponentContent(): void {
    this.picture = this.createPicture();
    this.nameField = this.createNameField();
    this.add(this.picture, FieldSet.create({ items: [this.nameField] }));
    sendEventTracking({ page: 'createProfile' });
    super.initComponentContent();
  }

  private createPicture(): ItemIcon {
    const picture = ItemIcon.create({
      cls: 'profilePicture',
      size: PICTURE_SIZE,
      borderRadius: PICTURE_SIZE / 2,
      image: this.paramsOriginal.picture ?? getStartPicture(),
      isEdit: true,
      showImageOnChange: false,
      // A function and not a fixed string, since paramsModify.picture can change after the icon is
      // made.
      textOver: () => text(this.paramsModify.picture ? 'item.edit.changePhoto' : 'item.edit.addPhoto'),
      clickFunction: () => this.onPhotoTapped(),
    });
    // The second way to a picture beside onPhotoTapped. Both end in onPhotoChanged, so a picture
    // is cropped whichever way it came.
    picture.addListener('change', (chosen) => this.onPhotoChanged(ImageClass.from(chosen)));
    return picture;
  }

  private createNameField(): TextField {
    const field = TextField.create({
      name: 'name',
      cls: 'profileName',
      placeHolder: text('user.display.name'),
      autoCapitalize: true,
      autoComplete: 'name',
      maxLength: MOST_LETTERS.userName,
      value: this.paramsOriginal.name,
    });
    // Listening to change as well catches input that arrives without a key, and onNameTyped
    // ignores a value that it has already seen.
    const onTyped = (): void => this.onNameTyped(field.getValue());
    field.addListener({ keyup: onTyped, change: onTyped });
    return field;
  }

  override onViewReady(): void {
    super.onViewReady();
    this.setWaiting(false);
  }

  override onViewActivated(): void {
    super.onViewActivated();
    if (App.config.appStatus === 2 || getDemoConfig('panelCreateProfile')) return;
    // The dot belongs to the argument: "name." leads to "app.create.profile.help.name.title", and
    // an empty one to "app.create.profile.help.title".
    const hint = (name: string) => ({
      title: { text: textMarkup(`app.create.profile.help.${name}title`) },
      text: textMarkup(`app.create.profile.help.${name}text`),
    });
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'mask', ui: 'confirm' },
      messages: [
        hint(''),
        { ...hint('name.'), showByEl: { el: this.nameField, highlight: 'box' } },
        { ...hint('image.'), showByEl: this.picture },
      ],
    });
  }

  // ------------------------------------------------------------------------------------------------- the values

  private onNameTyped(name: string): void {
    if (name === this.paramsModify.name) return;
    this.updateValue('name', name);
    // The letter stands in only for a new user without a picture. An editor's icon isn't touched
    // by typing.
    if (!this.isEditing && !this.paramsModify.picture) this.picture.setImage(getPlaceholder(name), true);
  }

  /**
   * Changes have to come through here; writing to paramsModify directly would leave the save
   * button as it was.
   */
  updateValue<K extends keyof ProfileValues>(name: K, value: ProfileValues[K]): void {
    this.paramsModify[name] = value;
    this.updateActionButton();
  }

  private updateActionButton(): void {
    if (this.isEditing) this.actionButton.setVisible(this.valuesChanged());
  }

  /**
   * Without a name both values are compared, by identity. Typing "Mia M" and then "Mia" again
   * counts as no change, whereas a newly chosen ImageClass differs from a saved address in any
   * case.
   */
  valuesChanged(name?: keyof ProfileValues): boolean {
    const names = name ? [name] : (['name', 'picture'] as const);
    return names.some((key) => this.paramsModify[key] !== this.paramsOriginal[key]);
  }

  override hasUnsavedValues(): boolean {
    return this.valuesChanged();
  }

  // ------------------------------------------------------------------------------------------------ the picture

  /** In a browser, a file field lies over the picture. */
  onPhotoTapped(): void {
    if (device.deviceReady) chooseFile({ callback: (chosen) => this.onPhotoChanged(chosen) });
  }

  onPhotoChanged(picture: ImageClass): void {
    // Runs when the cropping is done. Until then neither the values nor the icon change, so giving
    // up the crop leaves everything as it was.
    const buttonDoneHandler = (cropped: ImageClass): void => {
      this.picture.addCls('isChosen');
      this.updateValue('picture', cropped);
      this.picture.setImage(cropped, true);
    };
    openView('panelPictureCrop', { picture, buttonDoneHandler });
  }

  // ----------------------------------------------------------------------------------------------------- saving

  validate(): boolean {
    // A name of blanks alone is refused, but the field itself isn't trimmed.
    if (this.paramsModify.name.trim()) return true;
    dispatch({
      controller: 'controllerInstructions',
      action: 'showMessages',
      defaults: { highlight: 'box', ui: 'decline' },
      messages: {
        title: { text: textMarkup('app.create.profile.validate.name.title') },
        text: textMarkup('app.create.profile.validate.name.text'),
        showByEl: this.nameField,
      },
    });
    return false;
  }

  /**
   * With nothing to save it goes straight on, without a request. This is how a new user whose name
   * and picture are already stored gets past this screen.
   */
  onNextAction(): void {
    if (!this.validate()) return;
    if (!this.valuesChanged()) {
      this.doNext();
      return;
    }
    // A snapshot, because the user can go on typing before the answer comes; onStored needs the
    // values that were really sent.
    const sent = { ...this.paramsModify };
    this.actionButton.setLoading(true);
    dispatch({
      controller: 'controllerProfile',
      action: 'save',
      view: this,
      files: this.getFilesParams(),
      data: this.getPostParams(),
      onStored: (isPictureSaved) => this.onStored(sent, isPictureSaved),
      callback: (success, isPictureSaved) => {
        // The view may be gone by the time the answer arrives; then there is no button to release
        // and no next step to take.
        if (this.isDestroyed) return;
        this.actionButton.setLoading(false);
        if (success) this.onSaved(isPictureSaved);
      },
    });
  }

  /**
   * Only an ImageClass that differs from the saved value is uploaded. An address is a picture that
   * the server has already.
   */
  getFilesParams(): FileEntry[] | undefined {
    const { picture } = this.paramsModify;
    return picture instanceof ImageClass && this.valuesChanged('picture')
      ? [{ changed: true, reference: picture }]
      : undefined;
  }

  /**
   * The name goes out trimmed, and only if it has changed.
   */
  getPostParams(): ProfileData {
    const hasChanges = this.valuesChanged('name');
    return hasChanges ? { hasChanges, name: this.paramsModify.name.trim() } : { hasChanges };
  }

  /** What was typed while it was being saved is another change, and a picture that couldn't be sent still is one. */
  private onStored(sent: ProfileValues, isPictureSaved: boolean): void {
    // The name is kept as it stood in the field, not trimmed: after sending "Mia " the untouched
    // field still equals the saved value and the button can hide. If "Mia M" was sent and "Mia
    // Maria" typed meanwhile, the two differ and the button stays.
    this.paramsOriginal = isPictureSaved ? sent : { ...sent, picture: this.paramsOriginal.picture };
  }

  /** Somebody new isn't held up by a picture that couldn't be sent. */
  private onSaved(isPictureSaved = true): void {
    if (isPictureSaved) {
      this.doNext();
      return;
    }
    if (this.isEditing) {
      // The picture still differs from the saved one, so the button stays visible for another try.
      this.doNext();
      tellPicturesFailed();
      return;
    }
    alert({
      title: text('general.server.error.title'),
      msg: text('app.create.profile.picture.failed'),
      ui: 'decline',
      // Going on is tied to the end of the message panel, so the next view doesn't open until the
      // user has closed the message.
      onCreateCallback: (panel) => panel.addListener('destroy', () => this.doNext()),
    });
  }

  /**
   * An editor stays where he is and only the button is brought up to date.
   */
  private doNext(): void {
    if (this.isEditing) this.updateActionButton();
    else this.enter();
  }

  // --------------------------------------------------------------------------------------------- a new user goes on

  /** Somebody who has an item, or comes for one, sees it; the others are offered to make their first. */
  private enter(): void {
    const { userConfig } = App.config;
    const viewConfig = { newUser: true };
    const onViewActivated = (): void => UniversalLinks.onHomeActive();
    const itemForm = registered('controllerItemForm');
    // The list is also the way out when no item form is registered, since there is nobody to make
    // suggestions then.
    if (!itemForm || URLHelper.get('i') || lookup('TreeStore').getMyItems(true).length > 0) {
      // The log-in is completed first, because it clears the history and sets the status before
      // the list opens. On the other path the same function is handed over as a callback.
      completeLogIn();
      openView('panelItems', viewConfig, { history: false, onViewActivated });
      return;
    }
    itemForm.showSuggestions({
      startup: true,
      viewConfig: { title: { bottom: text('app.demo.welcome.title', [userConfig?.name]) }, startup: true },
      history: { view: 'panelItems', config: { viewConfig }, onViewActivated },
      callback: completeLogIn,
    });
  }
}

/** From now on everything is open to the user. */
function completeLogIn(): void {
  lookup('StoreViewHistory').clearHistory();
  setAppStatus(2);
  const viewport = lookup('viewport');
  viewport.showStatusBar();
  viewport.initMenu(true, true);
}

function readProfile(): ProfileValues {
  // A missing config gives an empty name, and a picture that is null or empty becomes undefined,
  // so that "no picture" has a single form when values are compared.
  const { userCode, name = '', picture } = App.config.userConfig ?? {};
  return { name, picture: picture ? new User(userCode, name, picture).getPicture(true) : undefined };
}

function getStartPicture(): string {
  return getImageUrl('StartUpImage.png');
}

/** The first letter of the name, as the others see somebody without a picture. */
function getPlaceholder(name: string): string {
  // Destructuring takes a whole code point, so an emoji isn't cut in half. It is percent-encoded
  // first because btoa throws on characters beyond Latin-1. "Ada" gives A and thus "QQ=="; blanks
  // leave no letter and lead to the start picture.
  const [letter] = name.trim();
  return letter
    ? getUrl(`app/getAvatar?size=1&profile=1&alpha=${btoa(encodeURIComponent(letter))}`)
    : getStartPicture();
}

registerView('panelCreateProfile', CreateProfile);
