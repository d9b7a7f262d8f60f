/** Part of the entry script, since it must be there when nothing more can be loaded. */
export default {
  bootFailure: {
    unsupported: {
      title: '不支援這個瀏覽器',
      description: '請更新至最新版的 Chrome、Edge、Safari 或 Firefox，或改用桌面版或手機版 App。',
    },
    failed: {
      title: 'App 無法啟動',
      description: '請重新載入頁面。如果問題仍然存在，請檢查網路或更新 App。',
    },
    reload: '重新載入',
  },
}
