/*
 * Lets a user write a group's name, description and two flags, and opens the choosers for its
 * people and items. Two groups carry the state: activeItem takes the edits, compareItem holds what
 * is known to be saved. The difference between them decides whether the save button shows, whether
 * a question comes before the members open, and which fields are sent as changed. A change in the
 * store or a successful save moves compareItem forward, after which title and button are set
 * again. initComponent has to prepare both groups and the toolbar before initComponentContent
 * builds the fields from them.
 */
import '../components/record-form.css';
import { Button } from '../base/button.ts';
import type { ViewConfig } from '../base/panel-lifecycle.ts';
import { lookup } from '../base/registry.ts';
import { openView, registerView } from '../base/views.ts';
import { pointAtFields } from '../components/record-form.ts';
import { sendForm } from '../components/send-entry.ts';
import { alert } from '../core/alert.ts';
import type { PeopleAnswer } from '../core/protocol.ts';
import { MOST_LETTERS } from '../core/text-lengths.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import { sendEventTracking } from '../core/usage.ts';
import { GROUP_FIELDS, type GroupField, UserGroupModel } from '../model/user-group.ts';
import { createBackButton } from '../toolkit/bar-button.ts';
import { CheckboxField } from '../toolkit/checkbox.ts';
import { FieldSet } from '../toolkit/field-set.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';
import { Panel } from '../toolkit/panel.ts';
import { TextAreaField } from '../toolkit/text-area.ts';
import { TextField } from '../toolkit/text-field.ts';
import { Toolbar } from '../toolkit/title-toolbar.ts';
import { getGroupItemsConfig, getGroupUsersConfig } from './user-group-members.ts';

/**
 * Ties the view's name to its class for the type checker only; registerView at the end does the
 * same at run time, and the two names have to agree.
 */
declare module '../base/views.ts' {
  interface Views {
    panelUserGroupForm: ViewUserGroupForm;
  }
}

/** Makes a group of people and items, or changes one. A new group gets its people and items once it is saved. */
export class ViewUserGroupForm extends Panel {
  override cls = 'recordForm';
  override scroll = 'vertical' as const;
  /**
   * With declare this only narrows the inherited type and creates no field that could reset the
   * inherited value.
   */
  declare viewConfig: ViewConfig & { activeItem?: UserGroupModel };
  /** What the form shows; the tree's own group changes with the service's answer. */
  private activeItem!: UserGroupModel;
  /**
   * The last known saved state. It can be the store's own object, so edits must never be written
   * to it.
   */
  private compareItem!: UserGroupModel;
  private toolbar!: Toolbar;
  private saveButton!: Button;
  private fields!: { name: TextField; description: TextAreaField; isPublic: CheckboxField; admin: CheckboxField };
  private groupUsers!: TextFieldOption;
  private groupItems!: TextFieldOption;

  protected override initComponent(): void {
    super.initComponent();
    const { activeItem } = this.viewConfig;
    // The store's group wins over the one passed in, which may be older by now. With neither, the
    // form starts from an empty new group.
    const known = activeItem && lookup('TreeStore').getUserGroup(activeItem.data.userGroupCode);
    this.compareItem = known ?? activeItem ?? new UserGroupModel({ name: '', description: '' });
    // Without the copy, typing would change the store's group at once, and there would be nothing
    // left to compare with.
    this.activeItem = this.compareItem.copy();
    this.saveButton = Button.create({
      name: 'userFormSaveButton',
      text: text(this.activeItem.isNew() ? 'create' : 'save'),
      ui: 'confirm',
      hidden: true,
      handler: () => this.onSaveAction(),
    });
    this.toolbar = Toolbar.create({
      left: [createBackButton(() => this.onBackAction())],
      right: [this.saveButton],
    });
    this.addDocked(this.toolbar);
    this.showTitle();
    this.listenTo(lookup('TreeStore'), 'AppStoreUserGroupsChanged', () => this.followGroup());
    sendEventTracking({ page: 'itemNoteForm' });
  }

  /**
   * Reads compareItem, so the title shows the saved name and not the one being typed.
   */
  private showTitle(): void {
    const { name } = this.compareItem.data;
    const isNew = this.compareItem.isNew();
    this.toolbar.setTitle(
      isNew ? { top: '', bottom: text('usergroup.add.title') } : { top: text('usergroup.title'), bottom: name },
    );
  }

  // ------------------------------------------------------------------------------------------------ the fields

  override initComponentContent(): void {
    const { name, description } = this.activeItem.data;
    const nameTitle = text('promo.add.error.input_title.title');
    const descriptionTitle = text('item.notes.form.info.label');
    const nameField = TextField.create({
      name: 'name',
      ariaLabel: nameTitle,
      autoCapitalize: true,
      useClearIcon: true,
      maxLength: MOST_LETTERS.groupName,
      value: name,
    });
    const descriptionField = TextAreaField.create({
      name: 'description',
      ariaLabel: descriptionTitle,
      autoCapitalize: true,
      useClearIcon: true,
      maxLength: MOST_LETTERS.groupDescription,
      value: String(description),
    });
    // Both events end in the same call. Setting the same value twice does no harm, and keyup lets
    // the save button follow the typing.
    for (const field of [nameField, descriptionField]) {
      const onTyped = (): void => this.change(field.name as GroupField, field.getValue());
      field.addListener({ keyup: onTyped, change: onTyped });
    }
    const isPublic = this.createFlag('isPublic', 'item.name.public');
    const admin = this.createFlag('admin', 'usergroup.admin');
    // Has to be set before createOptions runs, which takes the two flags from here.
    this.fields = { name: nameField, description: descriptionField, isPublic, admin };
    this.add(
      FieldSet.create({ title: nameTitle, items: [nameField] }),
      FieldSet.create({ title: descriptionTitle, items: [descriptionField] }),
      this.createOptions(),
    );
    // Needs the two rows that createOptions has just made.
    this.showCounts();
    super.initComponentContent();
  }

  private createOptions(): FieldSet {
    const { isPublic, admin } = this.fields;
    // The handler reads this.groupUsers only when the row is pressed, and by then it has been
    // assigned.
    this.groupUsers = createLink('groupUsers', 'item.button.user', 'Button_users_empty.png', '--kv-green-strong', () =>
      this.openMembers(this.groupUsers, getGroupUsersConfig),
    );
    this.groupItems = createLink('groupItems', 'items', 'Button_items.png', '--kv-orange-strong', () =>
      this.openMembers(this.groupItems, getGroupItemsConfig),
    );
    return FieldSet.create({
      questionMark: () =>
        pointAtFields('confirm', [
          ['item.name.public', 'usergroup.public.text', isPublic],
          ['usergroup.admin', 'usergroup.admin.text', admin],
        ]),
      items: [isPublic, admin, this.groupUsers, this.groupItems],
    });
  }

  private createFlag(name: 'isPublic' | 'admin', label: string): CheckboxField {
    const field = CheckboxField.create({ name, label: text(label), checked: this.activeItem.data[name] });
    field.addListener('change', (_field, checked) => this.change(name, checked));
    return field;
  }

  /**
   * The user's edits from all four fields come through here. The button is worked out anew each
   * time, so it also hides again when an edit is undone by hand.
   */
  private change(name: GroupField, value: string | boolean): void {
    this.activeItem.set(name, value);
    this.updateSaveButton();
  }

  private updateSaveButton(): void {
    this.saveButton.setVisible(this.hasUnsavedValues(), false);
  }

  /**
   * A new group has no code yet under which people or items could be added, so both rows stay
   * disabled until onSaved has set one.
   */
  private showCounts(): void {
    const isNew = this.activeItem.isNew();
    this.groupUsers.setDisabled(isNew);
    this.groupItems.setDisabled(isNew);
    if (isNew) return;
    this.groupUsers.setValue(String(this.activeItem.getUserCount()));
    this.groupItems.setValue(String(this.activeItem.getItemCount()));
  }

  /** Somebody else has changed the group: the form shows it, but for what the user has changed himself. */
  private followGroup(): void {
    const group = lookup('TreeStore').getUserGroup(this.activeItem.data.userGroupCode);
    // A new group isn't in the store, nor is a deleted one, and the event may come before the
    // fields are built. In these cases the form stays as it is.
    if (!group || !this.fields) return;
    // Must be worked out before compareItem is replaced. Say the user typed a description while
    // somebody renamed Sailors to Surfers: now it gives only the description, and the new name is
    // taken over. One line later it would give the name too, and the old name would count as the
    // user's own change.
    const changed = this.activeItem.getDifferences(this.compareItem);
    this.compareItem = group;
    for (const name of GROUP_FIELDS.filter((field) => !changed.includes(field))) {
      const value = group.data[name];
      const field = this.fields[name];
      this.activeItem.set(name, value);
      if (field instanceof CheckboxField) field.setChecked(value === true);
      else field.setValue(String(value));
    }
    this.showTitle();
    this.showCounts();
    this.updateSaveButton();
  }

  /**
   * Compares values and keeps no flag: Sailors changed to Surfers and back to Sailors is not
   * unsaved.
   */
  override hasUnsavedValues(): boolean {
    return !this.activeItem.equal(this.compareItem);
  }

  // ------------------------------------------------------------------------------------------------ people, items

  /** What isn't saved is dropped, after a question. */
  private openMembers(row: TextFieldOption, getConfig: typeof getGroupUsersConfig): void {
    const open = (): void => {
      // initComponent starts from this config, so a form built from it again shows the saved group
      // without the dropped edits. It also gives a group that was new at first its place there.
      this.viewConfig.activeItem = this.compareItem;
      this.setActiveElement(row.id);
      openView('panelViewServerUserInvite', getConfig(this.compareItem), { showRendered: false });
    };
    this.handelUnsavedValues(open, () => row.removeClicked(true));
  }

  // ------------------------------------------------------------------------------------------------------ saving

  override onSaveAction(): boolean {
    // Returns true once the form is handed to sendForm, and false when nothing was sent. A new
    // group skips the check for changes, so an empty one ends at the missing name instead.
    const { activeItem } = this;
    if (!activeItem.isNew() && !this.hasUnsavedValues()) {
      alert({
        title: text('item.costs.form.costs.noChanges.title'),
        msg: text('item.costs.form.costs.noChanges.text'),
      });
      return false;
    }
    // Blanks and a mere 0 name nothing.
    if (Number(activeItem.data.name) === 0) {
      const missing = 'item.notes.form.title.value.alert.missing.text';
      pointAtFields('decline', [['item.notes.form.title.label', missing, this.fields.name]]);
      return false;
    }
    // Taken now, together with the copy below, so that onSaved later knows exactly which fields
    // and values went out.
    const changedFields = activeItem.getDifferences(this.compareItem);
    // The user may go on typing.
    const data = activeItem.copy();
    // insertId belongs to the form and not to the attempt, so a repeated insert carries the same
    // one.
    sendForm(this, {
      send: (callback) =>
        lookup('controllerUserGroups').save({ data, changedFields, insertId: this.insertId, callback }),
      button: this.saveButton,
      // Only a group that already had a code can be gone; a new one is missing from the store in
      // any case.
      isGone: () => !data.isNew() && !lookup('TreeStore').getUserGroup(data.data.userGroupCode),
      log: 'Saving userGroup failed: ',
      onDone: (answer) => this.onSaved(data, changedFields, answer),
    });
    return true;
  }

  private onSaved({ data }: UserGroupModel, changedFields: readonly GroupField[], answer: PeopleAnswer): void {
    // An insert learns its code from the answer; if the answer has none, the known code stays.
    const userGroupCode = answer.userGroupCode ?? data.userGroupCode;
    // From here on isNew is false for the working copy, so the next save is an update.
    this.activeItem.set('userGroupCode', userGroupCode);
    // The rest is as the answer has brought it.
    const saved = Object.fromEntries(changedFields.map((name) => [name, data[name]]));
    // Only the sent fields are laid over compareItem, which followGroup may have replaced in the
    // meantime. If Sailors was sent and the user has since typed Sailors 2, compareItem gets
    // Sailors, and the longer name stays unsaved with the button showing.
    this.compareItem = this.compareItem.copy({ ...saved, userGroupCode });
    this.viewConfig.activeItem = this.compareItem;
    this.showTitle();
    this.showCounts();
    this.updateSaveButton();
  }
}

/**
 * The color is the name of a CSS custom property, such as --kv-green-strong, because it ends up
 * inside var(). The id is what openMembers later passes to setActiveElement.
 */
function createLink(id: string, label: string, image: string, color: string, handler: () => void): TextFieldOption {
  return TextFieldOption.create({
    id,
    label: text(label),
    image: { img: getImageUrl(image), mask: true, style: { background: `var(${color})` } },
    hasNarrow: true,
    handler,
  });
}

// Runs on import, so this module has to be loaded before the view can be opened by its name.
registerView('panelUserGroupForm', ViewUserGroupForm);
