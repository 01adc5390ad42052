export interface IndicatorConfig {
  ui?: string;
  useRegionHelper?: boolean;
}
