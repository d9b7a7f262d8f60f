import { formatFileSize } from '@/locales'

/** In the largest unit that the size fills. */
export function formatSize(bytes: number): string {
  if (bytes === 0) return formatFileSize(0, 'megabyte', 0)
  if (bytes < 1e6) return formatFileSize(bytes, 'kilobyte')
  return formatFileSize(bytes, bytes < 1e9 ? 'megabyte' : 'gigabyte')
}
