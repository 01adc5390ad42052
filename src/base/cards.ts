import { type Anim, animate, type RunningAnimation } from './animation.ts';
import type { Component } from './component.ts';
import { swallowClick } from './dom.ts';
import { type PanelEvents, PanelLifecycle } from './panel-lifecycle.ts';

type CardSwitch = [
  container: CardPanel,
  next: Component,
  previous: Component | undefined,
  index: number,
  animated: boolean,
];

export interface CardPanelEvents extends PanelEvents {
  /** A veto keeps the card that is shown. */
  beforecardswitch: CardSwitch;
  cardswitch: CardSwitch;
}

/** Shows one of its items at a time and tells the cards when they come and go. */
export class CardPanel extends PanelLifecycle {
  declare readonly Events: CardPanelEvents;
  override backgroundNoForm = true;
  /** Also the first card comes with its transition: there is something behind it. */
  animatesFirst = false;
  activeItem?: Component;
  private finishSwitch?: () => void;

  protected override initComponent(): void {
    super.initComponent();
    this.getTargetEl().dataset.layout = 'card';
    const first = this.activeItem ?? this.items[0];
    this.activeItem = undefined;
    for (const item of this.items) hideCard(item);
    if (first) this.setActiveItem(first);
  }

  getActiveItem(): Component | undefined {
    return this.activeItem;
  }

  /** A transition that still runs jumps to its end, with all its events. */
  endTransition(): void {
    this.finishSwitch?.();
  }

  /**
   * Switches to a card, which is added when it is new. The order of events is what screens rely on:
   * "beforecardswitch", rendering, "beforeactivate", "beforedeactivate", "show", the transition, "activate",
   * "deactivate", "cardswitch". A veto of the three questions leaves everything as it was. A card that sends the user
   * on to another one before it is shown counts as left.
   */
  setActiveItem(card: Component, anim?: Anim | string | false): void {
    if (card === this.activeItem) return;
    this.endTransition();
    const previous = this.activeItem;
    const index = this.items.includes(card) ? this.items.indexOf(card) : this.items.length;
    const animated = Boolean(anim && this.rendered && (previous || this.animatesFirst));
    const change: CardSwitch = [this, card, previous, index, animated];
    if (!this.fireEvent('beforecardswitch', ...change)) return;

    this.place(card);
    const isWanted =
      card.fireEvent('beforeactivate', card) && previous?.fireEvent('beforedeactivate', previous) !== false;
    if (!isWanted || this.activeItem !== previous) {
      hideCard(card);
      return;
    }
    this.activeItem = card;
    card.el.classList.remove('x-card-measured');
    card.fireEvent('show', card);
    const hidePrevious = (): void => {
      if (previous && !previous.isDestroyed && previous !== this.activeItem) hideCard(previous);
    };
    if (this.activeItem !== card) {
      hidePrevious();
      previous?.fireEvent('deactivate', previous);
      return;
    }
    const end = (): void => {
      this.finishSwitch = undefined;
      hidePrevious();
      try {
        card.fireEvent('activate', card);
      } finally {
        // Whatever goes wrong on the new card, the old one has to hear that it was left.
        if (previous !== this.activeItem) previous?.fireEvent('deactivate', previous);
        this.fireEvent('cardswitch', ...change);
      }
    };
    if (animated) this.runTransition(card, previous, anim as Anim | string, end);
    else end();
  }

  /** The card stands in its place, unseen, so that its sizes are known before anybody is asked. */
  protected place(card: Component): void {
    card.hidden = false;
    card.el.classList.remove('x-hidden-display');
    card.el.classList.add('x-card', 'x-card-measured');
    if (this.items.includes(card)) {
      if (this.rendered) this.renderChild(card);
    } else {
      this.add(card);
    }
  }

  private runTransition(card: Component, previous: Component | undefined, anim: Anim | string, end: () => void): void {
    const options = typeof anim === 'string' ? { type: anim } : anim;
    const release = swallowClick();
    const sides: RunningAnimation[] = [];
    const finish = (): void => {
      if (this.finishSwitch !== finish) return;
      this.finishSwitch = undefined;
      for (const side of sides) side.finish();
      this.getTargetEl().classList.remove('x-switching');
      release();
      try {
        end();
      } finally {
        options.after?.();
      }
    };
    this.finishSwitch = finish;
    this.getTargetEl().classList.add('x-switching');
    if (previous) sides.push(animate(previous.el, { ...options, after: undefined }, true));
    sides.push(animate(card.el, { ...options, after: finish }));
  }

  /** Only the card that is shown is rendered; the others are when their turn comes. */
  protected override getChildren(): Component[] {
    return [...this.dockedItems, ...(this.activeItem ? [this.activeItem] : [])];
  }

  protected override renderChild(item: Component): void {
    if (item.el.classList.contains('x-card-measured') || item === this.activeItem || item.dock) super.renderChild(item);
  }

  override detach(child: Component): void {
    if (child === this.activeItem) this.activeItem = undefined;
    super.detach(child);
  }

  protected override onDestroy(): void {
    for (const item of [...this.items]) item.destroy();
    super.onDestroy();
  }
}

function hideCard(card: Component): void {
  card.hidden = true;
  card.el.classList.add('x-card', 'x-hidden-display');
  card.el.classList.remove('x-card-measured');
}
