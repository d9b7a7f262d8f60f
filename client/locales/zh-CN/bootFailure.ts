/** Part of the entry script, since it must be there when nothing more can be loaded. */
export default {
  bootFailure: {
    unsupported: {
      title: '不支持此浏览器',
      description: '请更新到最新版的 Chrome、Edge、Safari 或 Firefox，也可以使用桌面客户端或手机应用。',
    },
    failed: {
      title: '应用启动失败',
      description: '请重新加载页面。如果问题仍然存在，请检查网络或更新应用。',
    },
    reload: '重新加载',
  },
}
