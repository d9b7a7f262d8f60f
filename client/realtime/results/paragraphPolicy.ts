/** When a paragraph of the live transcript is full. The service may send its own values with a task. */
export interface ParagraphSegmentationPolicy {
  readonly schemaVersion: 1
  /** Lengths are in characters: full at a sentence's end, and full in any case. */
  readonly eastAsianStrongEndLength: number
  readonly eastAsianRelaxedLength: number
  readonly defaultStrongEndLength: number
  readonly defaultRelaxedLength: number
  /** A longer silence starts a new paragraph. */
  readonly timeGapMs: number
}

export const DEFAULT_PARAGRAPH_SEGMENTATION_POLICY: ParagraphSegmentationPolicy = {
  schemaVersion: 1,
  eastAsianStrongEndLength: 100,
  eastAsianRelaxedLength: 150,
  defaultStrongEndLength: 300,
  defaultRelaxedLength: 450,
  timeGapMs: 3000,
}

const isWithin = (value: unknown, minimum: number, maximum: number): value is number =>
  Number.isInteger(value) && (value as number) >= minimum && (value as number) <= maximum

const isLength = (value: unknown): value is number => isWithin(value, 20, 2000)

/** One wrong value rejects the whole policy: half a policy would mix two ideas of a paragraph. */
export function normalizeParagraphSegmentationPolicy(value: unknown): ParagraphSegmentationPolicy {
  if (typeof value !== 'object' || value === null) return DEFAULT_PARAGRAPH_SEGMENTATION_POLICY
  const policy = value as Partial<Record<keyof ParagraphSegmentationPolicy, unknown>>
  const { eastAsianStrongEndLength, eastAsianRelaxedLength, defaultStrongEndLength, defaultRelaxedLength } =
    policy
  if (
    policy.schemaVersion !== 1 ||
    !isLength(eastAsianStrongEndLength) ||
    !isLength(eastAsianRelaxedLength) ||
    !isLength(defaultStrongEndLength) ||
    !isLength(defaultRelaxedLength) ||
    !isWithin(policy.timeGapMs, 0, 30_000) ||
    eastAsianStrongEndLength > eastAsianRelaxedLength ||
    defaultStrongEndLength > defaultRelaxedLength
  ) {
    return DEFAULT_PARAGRAPH_SEGMENTATION_POLICY
  }
  return {
    schemaVersion: 1,
    eastAsianStrongEndLength,
    eastAsianRelaxedLength,
    defaultStrongEndLength,
    defaultRelaxedLength,
    timeGapMs: policy.timeGapMs,
  }
}
