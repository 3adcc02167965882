/** What a session works on: the whole company, or one period. */
export type WorkContext = GlobalWorkContext | PeriodWorkContext;

export interface GlobalWorkContext {
  readonly kind: "global";
  readonly label?: string;
}

export interface PeriodWorkContext {
  readonly kind: "period";
  readonly periodId: string;
  readonly label?: string;
  readonly exerciseId?: string | null;
  readonly startDate?: string | null;
  readonly endDate?: string | null;
  readonly periodType?: string | null;
}
