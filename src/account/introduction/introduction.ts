/*
 * Plays an animated story step by step, with buttons to skip it and, in a browser, to silence it.
 * onViewReady() prepares the page and starts the first step after a delay; each step fills the
 * stage and yields entries, which the player works through before playStep() goes on to the next.
 * Pause, resume and the sound button all lead to mute(), whose two flags decide what later sounds
 * do. onEnd() hands over once, and onDestroy() takes back what was changed outside the screen.
 */
import './introduction.css';
import { Animation } from '../../base/animator.ts';
import { Button } from '../../base/button.ts';
import { DelayedTask } from '../../base/delayed-task.ts';
import { lookup } from '../../base/registry.ts';
import { Spacer } from '../../base/spacer.ts';
import { BaseToolbar } from '../../base/toolbar.ts';
import { registerView } from '../../base/views.ts';
import { App } from '../../core/app.ts';
import type { PlayingSound } from '../../core/device/bridge.ts';
import { device } from '../../core/device/device.ts';
import { onPause, onResume } from '../../core/life-cycle.ts';
import { logDebug } from '../../core/log.ts';
import { playSound } from '../../core/sound.ts';
import { text } from '../../core/texts.ts';
import { sendEventTracking } from '../../core/usage.ts';
import { Panel } from '../../toolkit/panel.ts';
import { Player } from './player.ts';
import { Stage } from './stage.ts';
import { loadPictures, steps } from './steps/steps.ts';

const MUSIC = 'intro_music_short.mp3';
const MUSIC_VOLUME = 0.8;
/** The buttons are seen for so long, and the story begins when they have gone. */
const BUTTONS_SHOWN = 3000;

/** A short story about Tom, who wants a car, with pictures that move, sounds and music. It can be skipped at any time. */
export class ViewIntro1 extends Panel {
  override id = 'panelIntro1';
  override cls = 'background_nomask';
  override backgroundNoForm = true;
  declare viewConfig: { onEnd?: (view: ViewIntro1) => void };

  playEffects = true;
  /** Whether the music is meant to be heard. */
  playMusic = true;
  /**
   * Undefined until startMusic() has run, so a mute before that can only set the flags.
   */
  musicStream?: PlayingSound;
  /** Held, so that the browser keeps them until they are shown. */
  pictures: HTMLImageElement[] = [];
  readonly stage = new Stage();
  readonly endMask = new Animation();
  /**
   * The view itself serves as the player's theatre: it lends its stage, mask, timers and effects.
   */
  private readonly player = new Player(this);
  private nextButton!: Button;
  private soundButton?: Button;
  private readonly toolbarDelay = new DelayedTask(() => this.showButtons(false, 1000));
  private effect?: PlayingSound;
  private hasEnded = false;
  /**
   * Given by the device when it is kept awake; calling it ends that.
   */
  private letSleep?: () => void;
  private stopListening: (() => void)[] = [];

  protected override initComponent(): void {
    super.initComponent();
    this.nextButton = Button.create({
      text: text('app.intro.jumpOver.text', undefined, 'Skip'),
      ui: 'confirm',
      cls: 'ux_button',
      hidden: true,
      handler: () => this.onEnd(),
    });
    // On a device there is no sound button, so every use of it has to allow for undefined.
    if (!device.deviceReady) {
      this.soundButton = Button.create({
        text: text('app.intro.soundOff.text', undefined, 'Sound off'),
        ui: 'decline',
        cls: 'ux_button',
        hidden: true,
        handler: () => this.onSoundToggle(),
      });
    }
    const buttons = [this.nextButton, ...(this.soundButton ? [this.soundButton] : [])];
    this.addDocked(
      BaseToolbar.create({ dock: 'bottom', cls: 'introBar', items: [Spacer.create(), ...buttons, Spacer.create()] }),
    );
    this.body.append(this.stage.el);
    this.listen(this.body, 'tap', () => this.onbodyTap());
    // A keyboard reaches only what is shown.
    this.listen(document.body, 'keydown', () => this.keepButtons());
    sendEventTracking({ page: 'viewIntro' });
  }

  override onViewReady(): void {
    super.onViewReady();
    document.body.classList.add('hasIntroduction');
    // Must exist before the first step is played, because the player takes this element for
    // entries that move the mask.
    this.endMask.mask = document.createElement('div');
    this.endMask.mask.className = 'endMask';
    this.body.append(this.endMask.mask);
    // Its counterpart is the onResume() in onDestroy().
    onPause();
    // From here on, so that this pause doesn't silence it.
    this.stopListening = [
      this.listenTo(App, 'pause', () => this.mute(true)),
      this.listenTo(App, 'resume', () => this.mute(false)),
    ];
    if (App.config.appOS === 'iOS') this.letSleep = device.keepAwake?.();
    this.pictures = loadPictures();
    // The buttons start hidden, so this shows them and starts the time after which they go.
    this.onbodyTap();
    this.later(BUTTONS_SHOWN, () => this.playStep(0));
  }

  // -------------------------------------------------------------------------------------------------- story

  private playStep(index: number): void {
    // After the last step there is no entry at this index, and the story simply stops here.
    const entries = steps[index]?.(this.stage);
    if (!entries) return;
    // Where everything starts must be known to the page before it moves.
    this.stage.getMaxFreeHeight();
    // Gives the page a moment with the starting positions, as transitions need a state to start
    // from. If the screen goes meanwhile, nothing is played.
    this.later(1, () => {
      // The music comes in with the second step; the greeting has none.
      if (index === 1) this.startMusic();
      const isLast = index === steps.length - 1;
      this.player.play(
        entries,
        () => isLast && this.onEnd(),
        () => this.playStep(index + 1),
      );
    });
  }

  /** Whoever has opened the introduction says what follows; otherwise it goes back. */
  onEnd(): void {
    if (this.hasEnded) return;
    // Set before anything is called, so that skipping and the regular end can't both hand over.
    this.hasEnded = true;
    sendEventTracking({ page: 'viewIntroEnd' });
    const { onEnd } = this.viewConfig;
    if (onEnd) onEnd(this);
    else this.onBackAction();
  }

  // ------------------------------------------------------------------------------------------------ buttons

  onbodyTap(): void {
    const isHidden = this.nextButton.hidden;
    this.showButtons(isHidden, 100);
    // Has to follow showButtons(), which cancels this very timer.
    if (isHidden) this.toolbarDelay.delay(BUTTONS_SHOWN);
  }

  private keepButtons(): void {
    // Unlike a tap, a key never hides the buttons; while they are shown it only gives them another
    // three seconds.
    if (this.nextButton.hidden) this.onbodyTap();
    else this.toolbarDelay.delay(BUTTONS_SHOWN);
  }

  private showButtons(visible: boolean, duration: number): void {
    // Otherwise a timer from an earlier showing could hide the buttons too soon.
    this.toolbarDelay.cancel();
    for (const button of [this.nextButton, this.soundButton]) button?.setVisible(visible, { type: 'fade', duration });
  }

  // -------------------------------------------------------------------------------------------------- sound

  playEffect(name: string): void {
    // The latest effect is kept so that mute() and onDestroy() can stop it.
    if (this.playEffects) this.effect = playSound(name, false, true);
  }

  private startMusic(): void {
    this.musicStream = playSound(MUSIC, true, true);
    this.musicStream?.setVolume(MUSIC_VOLUME);
    // Makes up for a mute that came before there was any music to silence.
    if (!this.playMusic) this.mute(true);
  }

  onSoundToggle(): void {
    // What is heard now is to be silenced and the other way round, so the current state is just
    // the argument that mute() needs.
    this.mute(this.playMusic);
  }

  /** In a browser the music runs on unheard, on a phone it starts again. */
  mute(on: boolean): void {
    logDebug('viewIntro1::muting: ', on);
    // An effect is cut off for good; unlike the music it isn't resumed.
    if (on) this.effect?.stop();
    if (this.musicStream) {
      if (!device.deviceReady) {
        this.musicStream.setVolume(on ? 0 : 1);
        if (!on) this.musicStream.play?.();
      } else if (on) {
        logDebug('viewIntro1::muting music on Android.');
        // On a device the music is addressed by its file name, not through the stream.
        device.nativeAudio.stop(MUSIC);
      } else device.nativeAudio.play(MUSIC);
    }
    // Both flags change even when nothing is playing, so that effects and music still to come obey
    // them.
    this.playEffects = !on;
    this.playMusic = !on;
    const { soundButton } = this;
    soundButton?.setText(on ? text('app.intro.soundOn.text') : text('app.intro.soundOff.text'));
    // The look goes with the action on offer: "confirm" while the sound can be switched on,
    // "decline" while it can be switched off.
    soundButton?.el.classList.toggle('kv-button-confirm', on);
    soundButton?.el.classList.toggle('kv-button-decline', !on);
  }

  protected override onDestroy(): void {
    super.onDestroy();
    this.toolbarDelay.cancel();
    this.endMask.stop();
    this.letSleep?.();
    document.body.classList.remove('hasIntroduction');
    this.effect?.stop();
    this.musicStream?.stop();
    // The resume that follows would start the music again.
    for (const stop of this.stopListening) stop();
    lookup('viewport').showStatusBar();
    // Only if the pause from onViewReady() is still in force; it may have ended in the meantime.
    if (App.config.pausing) onResume();
  }
}

declare module '../../base/views.ts' {
  interface Views {
    panelIntro1: ViewIntro1;
  }
}
// Runs when the module is loaded, so the view can be opened by name only after an import.
registerView('panelIntro1', ViewIntro1);
