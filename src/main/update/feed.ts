/** Which addresses may be given to the updater. */

const STORE_PAGES = ['apps.apple.com', 'play.google.com', 'apps.microsoft.com', 'microsoft.com/store']
const PACKAGE_FILE = /\.(exe|yml|yaml|zip|dmg|blockmap|msi|pkg)$/

/** Gives the rule that the address breaks, or null. */
export function validateUpdateFeedUrl(address: string): string | null {
  const text = address.toLowerCase()
  if (!text.startsWith('https://')) return '更新 feed 地址只允许 https://'
  if (STORE_PAGES.some((page) => text.includes(page))) {
    return '静默下载需要更新 feed 根地址，不能填写应用商店详情页'
  }
  const lastSegment = text.split(/[?#]/, 1)[0]!.split('/').findLast(Boolean)
  if (PACKAGE_FILE.test(lastSegment ?? '')) {
    return '静默下载应填写目录地址（含 latest.yml 的目录），不要直接填写 exe/yml/zip 等文件'
  }
  return null
}
