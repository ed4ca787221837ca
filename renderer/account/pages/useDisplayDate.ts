import { type DateValue, formatDate, useUiLanguage } from '../../text';

/** Shows dates of the account: "May 1, 2026". */
export function useDisplayDate(): (date: DateValue) => string {
  const language = useUiLanguage();
  return (date) => formatDate(date, { year: 'numeric', month: 'short', day: 'numeric' }, language);
}
