/*
 * Runs the profile screen in a browser against a test client that records requests, messages and
 * opened views. Each test starts either as a new user with status 11 or as an editor with status
 * 2, then types, chooses a picture and presses the button. The controller is imported for its side
 * effects, since the screen reaches it only by name through dispatch.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import './profile-controller.ts';
import { until } from '../base/testing/until.ts';
import { App, type AppStatus } from '../core/app.ts';
import type { UserConfig } from '../core/protocol.ts';
import { ImageClass } from '../model/image.ts';
import { answer, client, press, showScreen, type } from '../toolkit/testing/screen.ts';
import { CreateProfile } from './create-profile.ts';

let screen: CreateProfile;
const user = { userCode: 7, name: 'Mia', picture: 'mia.jpg', email: 'mia@example.org', demo: 0 } as UserConfig;
const photo = ImageClass.from({
  file: new File(['photo'], 'photo.jpg'),
  source: 'data:image/gif;base64,R0lGODlhAQABAAAAACw=',
});

beforeEach(() => {
  client.answers = {};
});

/** A new user has neither name nor picture. */
function start(appStatus: AppStatus, userObject: UserConfig): void {
  // The config has to be filled before the screen is shown, because the view reads the profile
  // while it is being constructed. The copy keeps a save from altering the user object that the
  // tests share.
  Object.assign(App.config, { appStatus, userConfig: { ...userObject }, hasConnection: true });
  screen = showScreen(CreateProfile, appStatus === 2 ? { userObject } : {});
}
const startNew = (): void => start(11, { ...user, name: '', picture: null });
const startEditing = (): void => start(2, user);

/** The user has chosen a picture and its part. */
function choosePicture(): void {
  screen.onPhotoChanged(photo);
  // Plays the part of the crop view by calling its handler with the uncropped photo. Taking the
  // entry out of the list leaves only the views that a test wants to check.
  client.shown.pop()?.viewConfig.buttonDoneHandler(photo);
}

const seenPicture = (): string => screen.el.querySelector<HTMLImageElement>('.profilePicture img')?.src ?? '';
const sent = (): string[] => client.requests.map(({ url, action = '' }) => `${url} ${action}`.trim());
/**
 * The button counts as available when neither it nor an element around it carries the hiding
 * class.
 */
const canSave = (): boolean => !screen.el.querySelector('.toolbarRight .kv-button')?.closest('.x-hidden-display');

describe('a new user', () => {
  test('sees the letter of the name in place of a picture, until there is one', () => {
    startNew();
    // Each address is cut down to what follows "alpha=" or "images/". "Ada" gives the encoded A,
    // the emoji has to stay whole although it takes two UTF-16 units, and blanks lead back to the
    // start picture.
    const pictures = ['Ada', '😀 Ada', '  '].map((name) => {
      type('name', name);
      return seenPicture().replace(/.*(alpha=|images\/)/, '');
    });
    expect(pictures).toEqual(['QQ==', btoa(encodeURIComponent('😀')), 'StartUpImage.png']);
    choosePicture();
    // Once a picture is chosen, typing no longer replaces it with a letter.
    type('name', 'Ben');
    expect(seenPicture()).toBe(photo.source);
  });

  test('needs a name', async () => {
    startNew();
    type('name', ' ');
    press('Next');
    await until(() => expect(client.messages).toMatchObject([{ title: 'Name missing' }]));
    expect([client.requests, client.shown]).toEqual([[], []]);
  });

  // In the second row the upload fails: setDisplayPicture is then left out and a message appears,
  // yet the list opens all the same.
  test.each([
    ['', ['userData insert', 'userData addPicture', 'userData setDisplayPicture', 'treeData'], []],
    ['addPicture', ['userData insert', 'userData addPicture', 'treeData'], [{ title: 'Sorry' }]],
  ])('reaches the home list whatever becomes of the picture (%s)', async (failing, requests, messages) => {
    startNew();
    client.answers = { [failing]: { success: false } };
    choosePicture();
    type('name', 'Nora');
    press('Next');
    await until(() => expect(client.shown).toMatchObject([{ view: 'panelItems', viewConfig: { newUser: true } }]));
    expect(sent()).toEqual(requests);
    expect(client.messages).toMatchObject(messages);
    expect([App.config.appStatus, App.config.userConfig?.name]).toEqual([2, 'Nora']);
  });

  test('goes on at once when everything was saved before', () => {
    // Name and picture equal what is saved, so the next view opens without a request and there is
    // nothing to wait for.
    start(11, user);
    screen.onNextAction();
    expect([client.shown.length, client.requests]).toEqual([1, []]);
  });
});

describe('who edits the profile', () => {
  test('can save what differs from what is saved', async () => {
    startEditing();
    // Typing the old name again hides the button, which shows that values are compared rather than
    // edits noted.
    const states = ['Mia M', 'Mia'].map((name) => {
      type('name', name);
      return canSave();
    });
    expect(states).toEqual([true, false]);
    choosePicture();
    press('Save');
    await until(() => expect(canSave()).toBe(false));
    // No "userData insert" is sent, because the name hasn't changed.
    expect(sent()).toEqual(['userData addPicture', 'userData setDisplayPicture', 'treeData']);
    expect([screen.hasUnsavedValues(), client.shown]).toEqual([false, []]);
  });

  // If the name can't be stored, both values stay unsaved. If only the upload fails, the name
  // counts as saved and the picture alone is left to send.
  test.each([
    ['insert', { name: true, picture: true }],
    ['addPicture', { name: false, picture: true }],
  ])('can try again what has failed (%s)', async (failing, unsaved) => {
    startEditing();
    client.answers = { [failing]: { success: false } };
    choosePicture();
    type('name', 'Mia M');
    press('Save');
    await until(() => expect(client.messages).toHaveLength(1));
    expect({ name: screen.valuesChanged('name'), picture: screen.valuesChanged('picture') }).toEqual(unsaved);
    expect(canSave()).toBe(true);
  });

  test('goes back without a question as soon as it is saved', async () => {
    startEditing();
    client.answers = undefined;
    type('name', 'Mia M');
    press('Save');
    // This test gives the answer itself; until repeats the call as long as it throws.
    await until(() => answer());
    await until(() => expect(sent()).toEqual(['userData insert', 'treeData']));
    expect(screen.hasUnsavedValues()).toBe(false);
  });

  test('keeps what is typed while it is being saved', async () => {
    startEditing();
    type('name', 'Mia M');
    press('Save');
    await until(() => expect(sent()).toEqual(['userData insert', 'treeData']));
    // Typed after the request for "Mia M" has gone out, so the saved name and the field differ
    // when the saving ends.
    type('name', 'Mia Maria');
    await until(() => expect(screen.el.querySelector('[aria-busy]')).toBeNull());
    expect([screen.hasUnsavedValues(), canSave()]).toEqual([true, true]);
  });
});
