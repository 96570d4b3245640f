// Runs in an exported page: draws its threads and steps through the branches of their forks.
const data = document.getElementById('parlane-export-data')
const root = document.getElementById('parlane-export-root')
/**
 * Parsed once and then changed in place: the message ids of the threads and the lists and
 * positions of the forks are the whole state of the page. Drawing only reads them.
 */
const { messages = [], forks = [], threads = [] } = JSON.parse(data.textContent || '{}')
const messagesById = new Map(messages.map(message => [message.id, message]))
const forksById = new Map(forks.map(fork => [fork.id, fork]))

/**
 * Builds the section of a thread anew from its current ids. The first drawing appends it and later
 * ones replace it where it stands, so the threads keep their order.
 */
function draw(threadIndex) {
  const { name, messages } = threads[threadIndex]
  const section = document.createElement('section')
  section.dataset.threadIndex = threadIndex
  const heading = document.createElement('h2')
  heading.textContent = `${threadIndex + 1}. ${name}`
  section.append(heading)
  for (const id of messages) {
    const message = messagesById.get(id)
    if (!message) continue
    const element = document.createElement('div')
    element.dataset.messageId = id
    // This is markup made during the export, whereas the thread's name above is plain text and
    // goes in as `textContent`.
    element.innerHTML = message.html
    section.append(element)
    const fork = forksById.get(id)
    if (fork?.lists.length > 1) section.append(createNavigation(threadIndex, fork))
  }
  section.append(document.createElement('hr'))
  const before = root.querySelector(`section[data-thread-index="${threadIndex}"]`)
  if (before) before.replaceWith(section)
  else root.append(section)
}

function createNavigation(threadIndex, { id, position, lists }) {
  const navigation = document.createElement('div')
  navigation.className = 'parlane-fork-navigation'
  navigation.dataset.forkId = id
  const label = document.createElement('span')
  label.className = 'parlane-fork-position'
  label.textContent = `${position + 1} / ${lists.length}`
  const createButton = (action, sign, name) => {
    const button = document.createElement('button')
    button.type = 'button'
    button.textContent = sign
    button.ariaLabel = name
    // Data attributes hold strings, so the click handler has to turn `threadIndex` back into a
    // number.
    Object.assign(button.dataset, { forkAction: action, threadIndex, forkId: id })
    return button
  }
  navigation.append(createButton('prev', '‹', 'Previous reply'), label, createButton('next', '›', 'Next reply'))
  return navigation
}

// One listener on the root also serves the buttons of later drawings, which replace the earlier
// ones.
root.addEventListener('click', ({ target }) => {
  const button = target.closest('button[data-fork-action]')
  if (!button) return
  const { threadIndex, forkId, forkAction } = button.dataset
  switchFork(Number(threadIndex), forkId, forkAction)
  // Drawing has replaced the pressed button, so its successor gets the focus and people can step
  // on with the keyboard. There is none when the fork is down to one branch.
  root.querySelector(`[data-fork-id="${CSS.escape(forkId)}"] [data-fork-action="${forkAction}"]`)?.focus()
})

/** What is on screen goes back into its branch, and another one takes its place. */
function switchFork(threadIndex, anchorId, direction) {
  const fork = forksById.get(anchorId)
  const thread = threads[threadIndex]
  const anchorIndex = thread?.messages.indexOf(anchorId) ?? -1
  if (!fork || fork.lists.length < 2 || anchorIndex < 0) return
  let tailStart = anchorIndex + 1
  // Summaries right after the anchor stay in place whichever branch is shown. With a, a summary
  // and b, only b belongs to the branch.
  while (messagesById.get(thread.messages[tailStart])?.isSummary) tailStart++
  const tail = thread.messages.slice(tailStart)

  let current = fork.position
  if (tail.length === 0) fork.lists.splice(current, 1) // An empty branch is not offered again.
  // Removing the last branch leaves the index past the end. At position 2 of three, two remain,
  // `current` becomes 1, and the next one is (1 + 1 + 2) % 2 = 0.
  current = Math.min(current, fork.lists.length - 1)
  const step = direction === 'next' ? 1 : -1
  // Adding the length keeps the remainder from going negative: back from 0 of 3 gives (0 - 1 + 3)
  // % 3 = 2.
  const next = (current + step + fork.lists.length) % fork.lists.length
  const shown = fork.lists[next].messages
  if (tail.length > 0) fork.lists[current].messages = tail
  // The list of the branch on screen stays empty while the thread holds its messages, so `shown`
  // has to be taken before this. If only one list is left, `next` equals `current`, but then the
  // tail was empty and nothing has been stored there.
  fork.lists[next].messages = []
  fork.position = next
  if (fork.lists.length === 1) forksById.delete(anchorId)
  thread.messages = [...thread.messages.slice(0, tailStart), ...shown]
  draw(threadIndex)
}

for (const threadIndex of threads.keys()) draw(threadIndex)
