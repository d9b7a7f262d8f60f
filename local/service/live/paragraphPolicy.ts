/** When clients begin a new paragraph. */
export const PARAGRAPH_POLICY = {
  schemaVersion: 1,
  eastAsianStrongEndLength: 100,
  eastAsianRelaxedLength: 150,
  defaultStrongEndLength: 300,
  defaultRelaxedLength: 450,
  timeGapMs: 3000,
}
