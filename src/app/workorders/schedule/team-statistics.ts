import { cents } from '../../core/money';

/** The figures of a `TeamModel` from which statistics are computed. */
export interface Figures {
  amount?: number;
  manHours?: number | null;
  estimatedAmount?: number | null;
  estimatedHours?: number | null;
}

/** What a team earns on a day compared with the estimate. Without an estimate, the `estimate…` fields are missing. */
export interface TeamStatistics {
  /** Booked amount as a whole percentage of the estimated amount. */
  perc: number;
  /** Booked amount per man-hour. */
  manHourly: number;
  estimateManHourly?: number;
  estimatePerc?: number;
}

const ratio = (part: number, whole: number) => (whole ? part / whole : 0);

export function calculateTeamStatistics(team: Figures): TeamStatistics {
  const [amount, manHours, estimatedAmount, estimatedHours] = [
    ...[team.amount, team.manHours, team.estimatedAmount, team.estimatedHours],
  ].map((figure) => Number(figure) || 0);
  const manHourly = ratio(amount, manHours);
  const estimateManHourly = ratio(estimatedAmount, estimatedHours);
  return {
    perc: Math.floor(ratio(100 * amount, estimatedAmount)),
    manHourly,
    ...(estimatedHours && { estimateManHourly }),
    ...(estimateManHourly && { estimatePerc: (100 * manHourly) / estimateManHourly }),
  };
}

/** Total hours and amount of a day. Hours of teams without a booked amount don't count. */
export function calculateTotalStatistics(teams: Figures[]) {
  const hours = teams
    .filter(({ amount = 0 }) => amount > 0)
    .reduce((sum, { manHours }) => sum + (Number(manHours) || 0), 0);
  return {
    // the binary fraction of 8.29 lies just below it
    totalHours: Math.floor(Number((hours * 100).toPrecision(12))) / 100,
    totalAmount: cents(teams.reduce((sum, { amount = 0 }) => sum + cents(amount), 0)),
  };
}
