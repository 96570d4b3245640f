// A page that a model has made, and made anew after a wish: the first thing that new people can play with.
import { createDemo, type Texts } from './demo-session'
import firstPage from './snake-first.html?raw'
import improvedPage from './snake-improved.html?raw'

/**
 * Both languages share these instructions, so the Chinese chat has them in English too. They ask
 * for the complete page in one html code block, and that is the form codeBlock() gives to the
 * answers below; if one changes, the other should follow.
 */
const SYSTEM =
  'You are an experienced web developer who works with HTML, JS, CSS and Tailwind. You build small pages that run as ' +
  'they are: answer with the complete page in one html code block, then say in a few words how it is used.'

/**
 * Five texts: the instructions, then two rounds of question and answer. The numbers in the tokens
 * of snakeGameForEN line up with them one by one, so a text added here needs a number there.
 * codeBlock() already runs while this array is built, although it stands at the end of the module:
 * a function declaration is hoisted, whereas an arrow function in a const would throw here. The
 * keys given to it must match the names between double braces in the HTML pages. No lang is given,
 * so the pages stay "en".
 */
const english: Texts = [
  SYSTEM,
  'Make me a Snake game.',
  `Here is Snake in a single page. Press **Preview** at the code to play it right here.

${codeBlock(firstPage, {
  title: 'Snake',
  pressKey: 'Press an arrow key to start',
  gameOver: 'Game over. Press an arrow key to play again',
})}

- The **arrow keys** steer the snake; the first one starts the game.
- Each red square makes it one square longer.
- The walls and its own tail end the game.

Shall I add something, such as a score, or buttons for phones?`,
  'Great! Please add direction buttons for touch screens, a score, and buttons to start and restart. And give it a new look, this one is a bit plain.',
  `Snake has a new skin, and it plays on phones now:

${codeBlock(improvedPage, {
  title: 'Snake',
  score: 'Score',
  howTo: 'Steer with the arrow keys, or with the buttons below.',
  start: 'Start',
  restart: 'Play again',
  gameOver: 'Ouch! That was the end.',
  won: 'The whole board is yours. You have won!',
  up: 'Up',
  down: 'Down',
  left: 'Left',
  right: 'Right',
})}

What has changed:

| | Before | Now |
|---|---|---|
| **Steering** | arrow keys | arrow keys and touch buttons |
| **Score** | none | counts every bite |
| **Start** | with the first key | buttons to start and to play again |
| **Speed** | always the same | rises with the score |

Tell me what you would like next: obstacles, a second snake, or another colour?`,
]

/**
 * The same five steps as in the English chat, with the same keys for both pages; only the words
 * differ, and lang is passed as well, so that the page declares itself as simplified Chinese. A
 * new placeholder in one of the pages needs its word in both arrays, or it comes out empty in one
 * language.
 */
const chinese: Texts = [
  SYSTEM,
  '帮我做一个贪吃蛇游戏。',
  `这是一个单页面的贪吃蛇游戏。点击代码上的**预览**，就可以直接在这里玩。

${codeBlock(firstPage, {
  lang: 'zh-Hans',
  title: '贪吃蛇',
  pressKey: '按任意方向键开始',
  gameOver: '游戏结束，按方向键再玩一次',
})}

- 用**方向键**控制蛇的移动，按下第一个方向键时游戏开始。
- 每吃掉一个红色方块，蛇就会变长一格。
- 撞到墙壁或自己的尾巴，游戏就结束了。

还想加点什么吗？比如计分，或者手机上用的按钮？`,
  '太棒了！请加上触屏用的方向按钮、计分，还有开始和重新开始按钮。另外换个新外观吧，现在有点单调。',
  `贪吃蛇换上了新皮肤，现在手机上也能玩了：

${codeBlock(improvedPage, {
  lang: 'zh-Hans',
  title: '贪吃蛇',
  score: '得分',
  howTo: '用方向键或下方的按钮控制方向。',
  start: '开始',
  restart: '再玩一次',
  gameOver: '哎呀！游戏结束了。',
  won: '整个棋盘都是你的，你赢了！',
  up: '上',
  down: '下',
  left: '左',
  right: '右',
})}

改动如下：

| | 之前 | 现在 |
|---|---|---|
| **操作** | 方向键 | 方向键和触屏按钮 |
| **计分** | 无 | 每吃一口加一分 |
| **开始** | 按下第一个方向键 | 开始按钮和再玩一次按钮 |
| **速度** | 始终不变 | 随得分逐渐加快 |

接下来想加什么？障碍物、第二条蛇，还是换个颜色？`,
]

/**
 * Date.UTC counts months from zero, so the 5 means June. It yields milliseconds for the same
 * instant in every time zone, and both chats use it, so neither counts as answered before the
 * other.
 */
const ANSWERED_AT = Date.UTC(2024, 5, 18, 9, 30)
/**
 * Spread first into both chats, so a field of the same name written after it would win. Both
 * languages have the same family, and here it is not the beginning of their ids, unlike in the
 * chats of general.ts.
 */
const shared = {
  family: '3f7a92c4-5d18-4be6-9a03-',
  picUrl: './image-demo/snake_game.svg',
  threadName: 'HTMLchat',
}

/**
 * The tokens follow the order of the texts: 50 for the instructions, 6 for the short first
 * question, 827 for the answer with the first page, then 34 and 1903 for the second round. They
 * are fixed numbers that nothing here recounts when a text or a page changes.
 */
export const snakeGameForEN = createDemo({
  ...shared,
  id: 'parlane-chat-demo-artifact-1-en',
  name: 'Snake Game (Artifact Example)',
  texts: english,
  answered: { at: ANSWERED_AT, tokens: [50, 6, 827, 34, 1903] },
})
/**
 * Differs from the English chat in id, name, texts and tokens. The first number is 50 again
 * because the instructions are the same text; the other four belong to the Chinese texts.
 */
export const snakeGameForCN = createDemo({
  ...shared,
  id: 'parlane-chat-demo-artifact-1-cn',
  name: '贪吃蛇(Artifact Example)',
  texts: chinese,
  answered: { at: ANSWERED_AT, tokens: [50, 17, 909, 49, 2000] },
})

/** The page with its words in the places that are named after them. */
function codeBlock(page: string, { lang = 'en', ...words }: Readonly<Record<string, string>>): string {
  // Each {{name}} is looked up in words, so {{title}} becomes 贪吃蛇 in the Chinese page; a name
  // without a word becomes an empty string instead of staying visible. The replacement is a
  // function, so a $ within a word is taken literally. lang has been taken out of words and goes
  // its own way: the second replace changes the first lang="en" only, and only if the page spells
  // it exactly so. With the default 'en' it changes nothing.
  const filled = page.replace(/\{\{(\w+)\}\}/g, (_, name) => words[name] ?? '').replace('lang="en"', `lang="${lang}"`)
  // trim() drops the line break at the end of the HTML file, so that the closing fence follows the
  // last tag without an empty line. Both fences need a line of their own to count as Markdown
  // fences, and a page with a line of three backticks would end its block too early.
  return `\`\`\`html\n${filled.trim()}\n\`\`\``
}
