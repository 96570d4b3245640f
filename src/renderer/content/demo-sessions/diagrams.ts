// Diagrams that explain: how things talk to each other, how they are spread, what belongs together.
import { createDemo, type Texts } from './demo-session'

const SYSTEM =
  'You explain things clearly and briefly. Wherever a picture says more than words, draw a Mermaid diagram in a mermaid ' +
  'code block, with a few sentences around it that say what to look at.'

const english: Texts = [
  SYSTEM,
  'How does TCP work?',
  `TCP turns a network that loses and mixes up packets into a reliable line between two programs. A conversation has three parts:

\`\`\`mermaid
sequenceDiagram
    participant B as Your browser
    participant S as Web server
    Note over B,S: Say hello
    B->>S: SYN: may I talk to you?
    S->>B: SYN-ACK: yes, can you hear me?
    B->>S: ACK: loud and clear
    Note over B,S: Talk
    B->>S: Packet 1
    S->>B: ACK 1
    B--xS: Packet 2 gets lost
    B->>S: Packet 2 once more
    S->>B: ACK 2
    Note over B,S: Say goodbye
    B->>S: FIN
    S->>B: ACK, FIN
    B->>S: ACK
\`\`\`

The trick is in the middle: **whatever is not confirmed is sent again**. So nothing gets lost, and since every packet has a number, all of them can be put back in order.`,
  'And what is the normal distribution?',
  `It is the bell that appears wherever many small chances add up: body heights, measuring errors, the sum of ten dice.

\`\`\`mermaid
xychart-beta
    title "Normal distribution"
    x-axis "Standard deviations from the average" [-3, -2.5, -2, -1.5, -1, -0.5, 0, 0.5, 1, 1.5, 2, 2.5, 3]
    y-axis "Density" 0 --> 0.45
    bar [0.004, 0.018, 0.054, 0.13, 0.242, 0.352, 0.399, 0.352, 0.242, 0.13, 0.054, 0.018, 0.004]
    line [0.004, 0.018, 0.054, 0.13, 0.242, 0.352, 0.399, 0.352, 0.242, 0.13, 0.054, 0.018, 0.004]
\`\`\`

Three numbers are worth remembering:

| Distance from the average | Holds |
|---|---|
| 1 standard deviation | 68 % of all values |
| 2 standard deviations | 95 % |
| 3 standard deviations | 99.7 % |`,
  'I would like to master algebra. Can you draw me a mind map?',
  `Here is the whole country on one map. Start at the top right with the basics and go around:

\`\`\`mermaid
mindmap
  root((Algebra))
    Basics
      Variables
      Powers and roots
      Order of operations
    Equations
      Linear
      Quadratic
      Systems
    Functions
      Graphs
      Polynomials
      Exponentials and logarithms
    Beyond
      Vectors and matrices
      Complex numbers
    Practice
      Ten minutes a day
      Explain it to a friend
\`\`\`

Each branch needs the one before it. If you tell me where you are now, I will give you three exercises to begin with.`,
]

const chinese: Texts = [
  SYSTEM,
  'TCP 是怎么工作的？',
  `网络会丢失数据包，也会打乱它们的顺序。TCP 让两个程序在这样的网络上也能可靠地通信。一次通信分为三个阶段：

\`\`\`mermaid
sequenceDiagram
    participant B as 浏览器
    participant S as 服务器
    Note over B,S: 建立连接
    B->>S: SYN：可以和你通信吗？
    S->>B: SYN-ACK：可以，你能听到我吗？
    B->>S: ACK：听得很清楚
    Note over B,S: 传输数据
    B->>S: 数据包 1
    S->>B: ACK 1
    B--xS: 数据包 2 丢失
    B->>S: 重新发送数据包 2
    S->>B: ACK 2
    Note over B,S: 断开连接
    B->>S: FIN
    S->>B: ACK, FIN
    B->>S: ACK
\`\`\`

关键在中间这一段：**没有得到确认的数据会重新发送**。因此数据不会丢失；而且每个数据包都有编号，所以总能按正确的顺序拼起来。`,
  '什么是正态分布？',
  `许多微小的偶然因素叠加在一起时，就会出现这条钟形曲线：身高、测量误差、十个骰子的点数之和，都是如此。

\`\`\`mermaid
xychart-beta
    title "正态分布"
    x-axis "与平均值相差几个标准差" [-3, -2.5, -2, -1.5, -1, -0.5, 0, 0.5, 1, 1.5, 2, 2.5, 3]
    y-axis "概率密度" 0 --> 0.45
    bar [0.004, 0.018, 0.054, 0.13, 0.242, 0.352, 0.399, 0.352, 0.242, 0.13, 0.054, 0.018, 0.004]
    line [0.004, 0.018, 0.054, 0.13, 0.242, 0.352, 0.399, 0.352, 0.242, 0.13, 0.054, 0.018, 0.004]
\`\`\`

有三个数字值得记住：

| 与平均值的距离 | 包含的数据 |
|---|---|
| 1 个标准差以内 | 68% |
| 2 个标准差以内 | 95% |
| 3 个标准差以内 | 99.7% |`,
  '我想学好代数，能给我画一张思维导图吗？',
  `代数的全貌都在这张图里。从基础开始，一个分支接一个分支地学：

\`\`\`mermaid
mindmap
  root((代数))
    基础
      变量
      乘方与开方
      运算顺序
    方程
      一次方程
      二次方程
      方程组
    函数
      函数图像
      多项式
      指数与对数
    进阶
      向量与矩阵
      复数
    练习
      每天十分钟
      讲给朋友听
\`\`\`

每个分支都以前一个分支为基础。告诉我你现在学到哪里，我就给你出三道入门练习题。`,
]

const ANSWERED_AT = Date.UTC(2024, 6, 3, 14, 0)
const shared = {
  family: '7be1405d-c92f-4a37-8d64-',
  picUrl: './image-demo/diagram_helper.svg',
}

export const diagramsForEN = createDemo({
  ...shared,
  id: 'mermaid-demo-1-en',
  name: 'Diagram Helper',
  threadName: 'Charts',
  texts: english,
  answered: { at: ANSWERED_AT, tokens: [41, 5, 236, 7, 304, 15, 141] },
})
export const diagramsForCN = createDemo({
  ...shared,
  id: 'mermaid-demo-1-cn',
  name: '做图表',
  threadName: '图表',
  texts: chinese,
  answered: { at: ANSWERED_AT, tokens: [41, 9, 308, 9, 387, 22, 209] },
})
