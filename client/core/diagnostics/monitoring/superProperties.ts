/** Flat properties that every analytics event and every monitoring report of this page carries. */
import type { DiagnosticFields } from '../types'

const shared: DiagnosticFields = {}

export function setDiagnosticSuperProperties(properties: DiagnosticFields): void {
  Object.assign(shared, properties)
}

export const getDiagnosticSuperProperties = (): DiagnosticFields => ({ ...shared })
