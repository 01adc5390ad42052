const KEY = 'backStep';
/** With these the user may have tapped. Pages may add to the browser's history then. */
const TAPS = ['mousedown', 'pointerup', 'keydown'] as const;

/**
 * Lets the browser's back button, which is the back gesture of phones, go back inside the client: its history has one
 * more state for each step that there is. Browsers pass over all of them once a state was added without a tap since the
 * last gesture, so what is missing is added at the next tap. Until then, a state that was left on the way back serves
 * again: going back may have opened a question or closed it, and has led nowhere.
 */
export class BackStates {
  /** How many steps back the client has. */
  private steps = 0;
  private isFirstScreen = true;
  /** The state that is shown. */
  private index = readIndex();
  /**
   * The state below all steps. A page that was loaded anew begins where it was, and what lies below may be another page:
   * a state that was added just before the reload can be lost, whatever the history says. Only the user goes there.
   */
  private ground = this.index;
  /** The last state that there is: going back leaves those above. */
  private top = this.index;
  private isTapped = false;
  /** On the way down without the user. */
  private isReturning = false;
  /** The page is about to be loaded anew or left: going back now would keep the browser from it. */
  private isLeaving = false;

  constructor(private readonly onBack: () => void) {
    window.addEventListener('beforeunload', () => {
      this.isLeaving = true;
    });
    window.addEventListener('popstate', () => this.onPop());
    const onTap = ({ isTrusted }: Event): void => {
      if (!isTrusted) return;
      this.isTapped = true;
      this.isLeaving = false;
      this.align();
    };
    for (const name of TAPS) document.addEventListener(name, onTap, { capture: true, passive: true });
  }

  setSteps(steps: number, isFirstScreen: boolean): void {
    this.steps = steps;
    this.isFirstScreen = isFirstScreen;
    this.align();
  }

  /** States too many serve the next steps. Only the first screen has none, so that the button leaves it. */
  private align(): void {
    if (this.isReturning || this.isLeaving) return;
    if (this.steps === 0 && this.index > this.ground) {
      this.isReturning = true;
      // One by one, since a reload may come in between.
      history.back();
    }
    if (this.isTapped) this.addStates();
    // A hint that comes up on the first screen doesn't keep the button from leaving.
    else if (!this.isFirstScreen) this.returnToStates();
  }

  private addStates(): void {
    while (this.index < this.ground + this.steps) {
      history.pushState({ [KEY]: ++this.index }, '');
      this.top = this.index;
    }
  }

  private returnToStates(): void {
    const missing = Math.min(this.ground + this.steps, this.top) - this.index;
    if (missing > 0) history.go(missing);
  }

  private onPop(): void {
    const isBack = readIndex() < this.index;
    this.index = readIndex();
    this.top = Math.max(this.top, this.index);
    if (this.isReturning) {
      this.isReturning = false;
      this.align();
    } else if (isBack) {
      this.isTapped = false;
      const isBelow = this.index < this.ground;
      if (isBelow) this.ground = this.index;
      // On the first screen the button leaves the client, also over what was left there before a reload.
      if (isBelow && this.isFirstScreen) history.back();
      else this.onBack();
    } else {
      this.align();
    }
  }
}

function readIndex(): number {
  return Number((history.state as Record<string, unknown> | null)?.[KEY] ?? 0);
}
