/*
 * Shows a chart for each name in CHARTS, with columns by device for the chosen period.
 * createContent puts the boxes on the screen, and renderCharts fills each with the rows of its
 * name.
 */
import type { Component } from '../base/component.ts';
import { registerView } from '../base/views.ts';
import { AppStatisticsScreen, createServiceBox } from './app-screen.ts';
import { type Chosen, createDeviceColumns } from './service-columns.ts';

declare module '../base/views.ts' {
  interface Views {
    panelSharingActivity: ViewSharingActivity;
  }
}

/**
 * The index ties a name to its box, so the order here is also the order of the charts.
 */
const CHARTS = 'sharingActivity chat bookings costs costsInterval location movements notes notesChat'.split(' ');

/** How much of each kind people share, and with what kind of client. */
export class ViewSharingActivity extends AppStatisticsScreen {
  private readonly boxes = CHARTS.map((name) => createServiceBox(name));

  protected override createContent(): Component[] {
    return this.boxes;
  }

  protected override renderCharts(): void {
    CHARTS.forEach((name, index) => {
      const options = { hasPrognosis: true, marksYears: index === 0 };
      this.boxes[index]!.setChart(createDeviceColumns(this.rowsOf(name), this.viewConfig as Chosen, options));
    });
  }
}

registerView('panelSharingActivity', ViewSharingActivity);
