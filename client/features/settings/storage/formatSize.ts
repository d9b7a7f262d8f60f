/** In steps of 1000, as the system's own storage settings count. */
export function formatSize(bytes: number): string {
  if (bytes === 0) return '0 MB'
  if (bytes < 1e6) return `${(bytes / 1e3).toFixed(1)} KB`
  if (bytes < 1e9) return `${(bytes / 1e6).toFixed(1)} MB`
  return `${(bytes / 1e9).toFixed(2)} GB`
}
