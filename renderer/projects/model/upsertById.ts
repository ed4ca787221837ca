/** Replaces the record with the same id where it stands, or adds the record at the end. */
export function upsertById<T extends { id: string }>(records: T[], record: T): T {
  const place = records.findIndex(({ id }) => id === record.id);
  records[place === -1 ? records.length : place] = record;
  return record;
}
