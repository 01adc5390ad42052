import { isMotionReduced } from '../../base/animation.ts';
import type { Animation } from '../../base/animator.ts';
import { pageBox } from '../../base/dom.ts';
import { setContent } from '../../base/markup.ts';
import { textMarkup } from '../../core/texts.ts';
import type { Stage, Styles } from './stage.ts';

/** What happens at one moment of a step. Every entry shows its element, unless it removes "show". */
export interface Entry {
  /** A class: the first element of the stage that has it is meant. */
  id?: string;
  /** A class: all elements that have it or are inside are meant, one after the other. */
  parentId?: string;
  /** Milliseconds to the next entry; 1000 without it. */
  delay?: number;
  style?: Styles;
  /** A key of the text table, for the element's "textTarget". */
  text?: string;
  addCls?: string;
  removeCls?: string;
  sound?: string;
  /** The sound when the element has arrived. */
  transitionEnd?: { sound: string };
  /** Classes that go when the delay has run out. */
  end?: { removeCls: string[] };
  /** The element leaves at the end of the step, in a direction of its own or in the next one. */
  styleOut?: true | Styles;
  /** A circle around the man in the middle closes in, or closes. */
  endMask?: { state: 'show' | 'hide'; duration: number };
}

interface Resolved extends Entry {
  el: HTMLElement;
}

/** What the player needs of the screen. */
export interface Theatre {
  readonly stage: Stage;
  readonly endMask: Animation & { mask?: HTMLElement };
  /** Runs later, unless the screen is gone by then. */
  later(ms: number, fn: () => void): () => void;
  playEffect(name: string): void;
}

const USUAL_DELAY = 1000;
const LEAVING_GAP = 100;
/** Longer than any transition that is waited for. Hidden tabs and values that stay as they are report no end. */
const TRANSITION_LIMIT = 1200;
const WAYS_OUT = ['100cqw 0', '-100cqw 0', '0 -100cqh', '0 100cqh'];

/** Plays the timeline of a step, entry by entry, and lets its elements leave at the end. */
export class Player {
  private elementsToAnimate: Resolved[] = [];

  constructor(private readonly theatre: Theatre) {}

  /** `onEnd` runs when all has been shown, `onLeft` when the stage is free for the next step. */
  play(entries: Entry[], onEnd: () => void, onLeft: () => void): void {
    this.elementsToAnimate = this.sortItemArray(entries, this.theatre.stage.getElements());
    this.fadeInAll(0, () => {
      onEnd();
      this.fadeOutAll(this.trimAnimArray(), onLeft);
    });
  }

  /** Finds the elements of the entries. One that means nothing on the stage takes no time. */
  private sortItemArray(entries: Entry[], elements: HTMLElement[]): Resolved[] {
    return entries.flatMap((entry) => {
      const { id, parentId, endMask } = entry;
      if (endMask) return { ...entry, el: this.theatre.endMask.mask as HTMLElement };
      const found = parentId
        ? elements.filter((el) => el.closest(`.${parentId}`))
        : elements.filter((el) => el.classList.contains(id as string)).slice(0, 1);
      return found.map((el) => ({ ...entry, el }));
    });
  }

  private trimAnimArray(): Resolved[] {
    return this.elementsToAnimate.filter(({ styleOut }) => styleOut);
  }

  private fadeInAll(index: number, onEnd: () => void): void {
    const entry = this.elementsToAnimate[index];
    if (!entry) {
      onEnd();
      return;
    }
    this.start(entry);
    this.theatre.later(entry.delay || USUAL_DELAY, () => {
      entry.el.classList.remove(...(entry.end?.removeCls ?? []));
      this.fadeInAll(index + 1, onEnd);
    });
  }

  private start({ el, endMask, transitionEnd, style, text, addCls, removeCls, sound }: Resolved): void {
    if (endMask) this.moveMask(endMask);
    if (transitionEnd) this.afterTransition(el, () => this.theatre.playEffect(transitionEnd.sound));
    el.style.opacity = '';
    Object.assign(el.style, style);
    const target = text && el.querySelector('.textTarget');
    if (target) setContent(target, textMarkup(text));
    if (addCls) el.classList.add(addCls);
    el.classList.add('show');
    if (removeCls) el.classList.remove(removeCls);
    el.classList.add('wasShown');
    if (sound) this.theatre.playEffect(sound);
  }

  private moveMask({ state, duration }: Required<Entry>['endMask']): void {
    const him = this.theatre.stage.el.querySelector('.him');
    if (!him) return;
    const { left, top, width, height } = pageBox(him);
    this.theatre.endMask.moveGradient({
      toX: left + width / 2,
      toY: top + 0.64 * height,
      toSize: state === 'hide' ? 0 : 0.8 * width,
      duration,
      circles: [
        { color: 'rgba(0, 0, 0, 0)', distanceToNextCircle: 5 },
        { color: 'rgba(0, 0, 0, 1)', distanceToNextCircle: 0 },
      ],
    });
  }

  /** One after the other, faster and faster. */
  private fadeOutAll(leaving: Resolved[], onLeft: () => void, index = 0, gap = LEAVING_GAP): void {
    const entry = leaving[index];
    if (!entry) return;
    this.theatre.later(gap, () => this.fadeOutAll(leaving, onLeft, index + 1, gap / 1.5));
    const { el, styleOut } = entry;
    if (index === leaving.length - 1) this.afterTransition(el, onLeft);
    // Without motion, it fades where it stands.
    const way = styleOut === true ? { translate: WAYS_OUT[index % WAYS_OUT.length] } : styleOut;
    if (!isMotionReduced()) Object.assign(el.style, way);
    el.classList.remove('show');
  }

  private afterTransition(el: HTMLElement, fn: () => void): void {
    const end = (): void => {
      el.removeEventListener('transitionend', end);
      cancel();
      fn();
    };
    el.addEventListener('transitionend', end);
    const cancel = this.theatre.later(TRANSITION_LIMIT, end);
  }
}
