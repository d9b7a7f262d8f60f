/**
 * How a call to the service is written down, once, for the client and the local service alike.
 * Each area has a file beside this one. There is no index, so a screen loads only the calls it makes.
 */
import * as v from 'valibot'

export type Method = 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE'

/** Method and path below `/api`, with parameters in braces: `GET /trans_task/{id}`. */
export type CallRoute = `${Method} /${string}`

export interface CallSchemas {
  readonly query?: v.ObjectSchema<v.ObjectEntries, undefined>
  readonly body?: v.GenericSchema
  /** The `data` of the service's envelope. */
  readonly answer: v.GenericSchema
}

export interface ServiceCall extends CallSchemas {
  readonly route: CallRoute
}

export type PathParameter<Route> = Route extends `${string}{${infer Name}}${infer Rest}`
  ? Name | PathParameter<Rest>
  : never

/** What the caller sends, and what it gets once the answer is checked. */
export type QueryOf<Call> = Call extends { query: infer S extends v.GenericSchema }
  ? v.InferInput<S>
  : undefined
export type BodyOf<Call> = Call extends { body: infer S extends v.GenericSchema }
  ? v.InferInput<S>
  : undefined
export type AnswerOf<Call extends ServiceCall> = v.InferOutput<Call['answer']>

// The marks on these functions let the bundler drop the calls that nobody makes.

/* @__NO_SIDE_EFFECTS__ */
export function defineCall<const Route extends CallRoute, Schemas extends CallSchemas>(
  route: Route,
  schemas: Schemas,
): Schemas & { readonly route: Route } {
  return { ...schemas, route }
}

/** Hears of what a schema reads as absent although it was given. `readStrictly` puts its own in place. */
let reportFault = (fault: string): void => console.warn('[service] Malformed, so left out:', fault)

interface LenientSchema extends v.GenericSchema {
  /** The same for a field, whose name only its object knows. */
  called(name: string): v.GenericSchema
}

const isLenient = (schema: object): schema is LenientSchema => 'called' in schema

/* @__NO_SIDE_EFFECTS__ */
function lenient(schema: v.GenericSchema, fallback: () => unknown, name?: string): LenientSchema {
  const read = v.fallback(schema, (given?: v.OutputDataset<unknown, v.BaseIssue<unknown>>) => {
    // Null and blank text are other ways to say that there is none.
    if (given?.issues && (given.value ?? '') !== '') reportFault(describeIssues(given.issues, name))
    return fallback()
  })
  return Object.assign(read, { called: (itsName: string) => lenient(schema, fallback, itsName) })
}

/** Fields that aren't named pass, but stay out of the type, so that a misspelt name doesn't compile. */
/* @__NO_SIDE_EFFECTS__ */
export function object<const Entries extends v.ObjectEntries>(
  entries: Entries,
): v.ObjectSchema<Entries, undefined> {
  const named = Object.entries(entries).map(([name, schema]) => [
    name,
    isLenient(schema) ? schema.called(name) : schema,
  ])
  return v.looseObject(Object.fromEntries(named)) as unknown as v.ObjectSchema<Entries, undefined>
}

/** Absent, null or malformed reads as the fallback, and as undefined without one. What is malformed is logged. */
export function optional<S extends v.GenericSchema>(schema: S): v.OptionalSchema<S, undefined>
export function optional<S extends v.GenericSchema>(
  schema: S,
  fallback: v.InferInput<S>,
): v.OptionalSchema<S, () => v.InferInput<S>>
/* @__NO_SIDE_EFFECTS__ */
export function optional(schema: v.GenericSchema, fallback?: unknown): v.GenericSchema {
  if (fallback === undefined) return lenient(v.optional(schema), () => undefined)
  // Parsed each time, so that no two answers share one list or record.
  return lenient(v.optional(schema, fallback), () => v.parse(schema, fallback))
}

/** Like `optional`, for a field whose null is kept. */
export function nullish<S extends v.GenericSchema>(schema: S): v.NullishSchema<S, undefined>
/* @__NO_SIDE_EFFECTS__ */
export function nullish(schema: v.GenericSchema): v.GenericSchema {
  return lenient(v.nullish(schema), () => undefined)
}

/** A row that fails its schema is left out; the others stay. */
/* @__NO_SIDE_EFFECTS__ */
export function list<S extends v.GenericSchema>(
  row: S,
): v.GenericSchema<readonly v.InferInput<S>[], v.InferOutput<S>[]> {
  const keepSoundRows = (rows: readonly unknown[]) =>
    rows.flatMap((given) => {
      const { success, output, issues } = v.safeParse(row, given)
      if (success) return [output]
      reportFault(describeIssues(issues, 'row'))
      return []
    })
  const rows = v.custom<readonly v.InferInput<S>[]>(Array.isArray)
  return v.pipe(rows, v.transform(keepSoundRows))
}

/** Where a value fails and what was expected. Never the value itself, which may be a secret. */
export const describeIssues = (issues: readonly v.BaseIssue<unknown>[], name?: string): string =>
  issues
    .map((issue) => {
      const place = [name, v.getDotPath(issue)].filter(Boolean).join('.')
      return `${place || 'value'}: expected ${issue.expected ?? issue.type}`
    })
    .join('; ')

/** For a reader that forgives nothing: malformed optional fields and rows are faults as well. */
export function readStrictly<S extends v.GenericSchema>(
  schema: S,
  value: unknown,
): { output: v.InferOutput<S>; faults: string[] } {
  const faults: string[] = []
  const reportBefore = reportFault
  reportFault = (fault) => void faults.push(fault)
  try {
    const { output, issues } = v.safeParse(schema, value)
    if (issues) faults.push(describeIssues(issues))
    return { output, faults }
  } finally {
    reportFault = reportBefore
  }
}

/** The service writes ids as numbers or as text. */
export const id = v.union([v.number(), v.string()])

/** An answer that nobody reads, or that a parser of its own reads. */
export const anything = v.unknown()

/** A multipart body. */
export const form = v.custom<FormData>((body) => body instanceof FormData)

/** An answer that is a download, with no envelope around it. */
export const file = v.custom<{ data: Blob; headers: Record<string, unknown> }>(() => true)
