// Has pictures made in the real window by a service that loses every second answer, while people click too often, stop,
// load the page anew, and kill the program. Each wish is ordered once at most, and what has been ordered can be had.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type Program, startProgram } from '../app/program'
import { startHostedService } from '../services/hosted-service'

const DISTURBANCES = ['none', 'none', 'stop', 'leave', 'load anew', 'kill'] as const

export default async function soak(rounds: number): Promise<void> {
  const hosted = await startHostedService()
  const { pictures } = hosted
  pictures.pace = 300
  let answers = 0
  pictures.losesAnswer = () => ++answers % 2 === 0
  const userData = mkdtempSync(join(tmpdir(), 'parlane-soak-'))
  const settings = { serviceKey: hosted.serviceKey }
  writeFileSync(join(userData, 'config.json'), JSON.stringify({ configVersion: 15, settings }))
  const start = () => startProgram({ userData, env: hosted.env })
  let program = await start()
  const counts: Record<string, number> = {}
  try {
    for (let round = 0; round < rounds; round++) {
      const disturbance = DISTURBANCES[Math.floor(Math.random() * DISTURBANCES.length)] ?? 'none'
      const wish = `Kite ${round}.`
      await order(program, wish)
      await wait(Math.random() ** 2 * 1000)
      if (disturbance === 'stop')
        await program.page
          .getByRole('button', { name: 'Stop' })
          .click({ timeout: 200 })
          .catch(() => {}) // it may have ended
      if (disturbance === 'leave') await program.page.getByRole('button', { name: 'My Copilots' }).click()
      if (disturbance === 'load anew') await program.page.reload()
      if (disturbance === 'kill') {
        await program.kill()
        program = await start()
      }
      const outcome = await finish(program, wish)
      const orders = pictures.ordered.filter(({ prompt }) => prompt === wish).length
      const isSound = orders === 1 || (orders === 0 && outcome !== 'a picture')
      if (!isSound) throw new Error(`${wish} ${disturbance}: ${outcome}, ordered ${orders} times`)
      const name = `${disturbance}: ${outcome}`
      counts[name] = (counts[name] ?? 0) + 1
    }
  } finally {
    await program.stop()
    await hosted.close()
    rmSync(userData, { recursive: true, force: true, maxRetries: 20 })
  }
  console.log(
    Object.entries(counts)
      .sort()
      .map(([name, count]) => `${name} ${count}`)
      .join(', '),
  )
}

async function openCreator({ page }: Program) {
  await page.getByRole('button', { name: 'Image Creator' }).click()
  return page.getByRole('textbox', { name: 'Describe the image' })
}

/** As somebody who can't wait. */
async function order(program: Program, wish: string): Promise<void> {
  const prompt = await openCreator(program)
  await program.page.getByRole('button', { name: 'New Creation' }).first().click()
  await prompt.fill(wish)
  const send = program.page.getByRole('button', { name: 'Send' })
  await send.and(program.page.locator(':enabled')).waitFor()
  await Promise.all([prompt.press('Enter'), prompt.press('Enter')])
}

/** Goes on with what was interrupted, and tells what people have in the end. */
async function finish(program: Program, wish: string): Promise<string> {
  const { page } = program
  await openCreator(program)
  const record = page.getByRole('complementary', { name: 'History' }).getByText(wish, { exact: true })
  await record
    .first()
    .waitFor({ timeout: 5000 })
    .catch(() => {})
  if ((await record.count()) !== 1) return `${await record.count()} records`
  await record.click()
  const resume = page.getByRole('button', { name: 'Resume Generation' })
  const ends = {
    'a picture': page.getByRole('img', { name: 'Generated image' }),
    'an unconfirmed order': page.getByText('you may pay for it twice'),
    'an interruption': page.getByText('Image generation interrupted'),
  }
  for (;;) {
    for (const [name, end] of Object.entries(ends)) {
      if (!(await end.isVisible())) continue
      if (!(await resume.isVisible())) return name
      await resume.click()
    }
    await wait(50)
  }
}
