import { type DataOf, DataRecord, dateField, numberField, textField } from '../base/record.ts';
import type { ItemPosition } from '../core/protocol.ts';
import { readServerTime } from '../core/server-time.ts';

const locationFields = {
  userCode: textField(),
  lat: numberField(),
  lng: numberField(),
  createTime: dateField(readServerTime),
};

/** A place where an item was left. The history has the place in `latLng`. */
export class LocationModel extends DataRecord<DataOf<typeof locationFields> & { latLng?: ItemPosition }> {
  static override readonly fields = locationFields;
}

/** A latitude and a longitude, read as maps do. */
export class Position {
  constructor(
    private latitude: number,
    private longitude: number,
  ) {}

  lat(): number {
    return this.latitude;
  }

  lng(): number {
    return this.longitude;
  }
}
