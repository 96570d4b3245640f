const LABELS = {
  'Show/Hide': '显示/隐藏',
  Exit: '退出',
  Copy: '复制',
  Cut: '剪切',
  Paste: '粘贴',
  'Paste as Plain Text': '粘贴为文本',
  'Select All': '全选',
}

/** The main process's own menus know English, and Chinese for a system in any form of it. */
export function labelsFor(locale: string): (english: keyof typeof LABELS) => string {
  return english => (locale.startsWith('zh') ? LABELS[english] : english)
}
