import { dispatch } from '../base/registry.ts';
import { App } from '../core/app.ts';
import { HIDDEN_TRIP } from '../core/protocol.ts';
import { text } from '../core/texts.ts';
import { getImageUrl } from '../core/urls.ts';
import type { Item } from '../model/item.ts';
import { writeMetres } from '../model/item-prices.ts';
import { TextFieldOption } from '../toolkit/option-row.ts';

/** Leads to the trip that is being recorded with an item, or to where one begins. */
export class TrackingRow extends TextFieldOption {
  override cls = 'trackingRow';
  override hasNarrow = true;
  override image = {
    img: getImageUrl('Button_kv_location.png'),
    mask: true,
    style: { background: 'var(--tracking-color, var(--kv-location))' },
  };
  override handler = (): void => this.onTrackRecordingTap();
  getItem!: () => Item;

  protected override initComponent(): void {
    super.initComponent();
    const events = [
      'TrackingStarted',
      'TrackingPointAdded',
      'TrackingStopping',
      'TrackingStopped',
      'ForeignItemTrackingActive',
    ] as const;
    for (const event of events) this.listenTo(this.getItem(), event, () => this.update());
    // It is told before the trip is forgotten.
    this.listenTo(this.getItem(), 'ForeignItemTrackingStopped', () => this.later(0, () => this.update()));
    this.update();
  }

  private update(): void {
    const item = this.getItem();
    // Trips may have been switched off while one goes on.
    this.setVisible(item.isOn('hasMovement') || item.isTracking(App.config.myUserCode));
    this.el.classList.toggle('isRecording', item.tracking.status === 'running');
    this.setLabel(writeTrip(item));
    this.setLoading(item.tracking.status === 'stopping');
  }

  private onTrackRecordingTap(): void {
    const item = this.getItem();
    // Whoever is on his way can end his trip, also in an item that was locked meanwhile.
    if (!item.isTracking(App.config.myUserCode) && !item.changeable()) {
      this.removeClicked();
      return;
    }
    dispatch({
      controller: 'controllerItemTracking',
      action: 'showTrackingMap',
      itemCode: item.itemCode!,
      callback: () => {
        if (!this.isDestroyed) this.removeClicked();
      },
    });
  }
}

function writeTrip(item: Item): string {
  const { status, distance } = item.tracking;
  const end = text('item.tracking.record.stop.message.title');
  if (status === 'stopping') return end;
  if (!item.isTracking()) return text('item.position.record');
  const title = item.isTracking(App.config.myUserCode) ? end : text('item.position.recording');
  return status === HIDDEN_TRIP ? title : `${title} (${writeMetres(item, distance)})`;
}
