import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, utimesSync, writeFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { afterAll, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { ConfinedShell, checkAvailability } from '../confine'
import { createWritePathGrant } from '../write-grants'
import { getGitSettings } from './git-settings'
import { RepositoryGuards } from './repository-guards'

const started = process.cwd()
process.chdir('/')
afterAll(() => process.chdir(started))

/** Outside of "/tmp", where the commands of other tests would find what is planted here. */
const base = mkdtempSync('/var/tmp/parlane-guards-')
afterAll(() => void execFileSync('rm', ['-rf', base])) // Node finds no file whose path is too long
const [home, project, sprung] = [join(base, 'home'), join(base, 'lib [old]'), join(base, 'sprung')]
const mine = join(base, 'chats', 'mine')
vi.stubEnv('HOME', home)
vi.stubEnv('GIT_EDITOR', 'true')
vi.stubEnv('TMPDIR', join(base, 'temporary'))
for (const folder of [home, project, mine, join(base, 'temporary'), join(base, 'data')])
  mkdirSync(folder, { recursive: true })

const outside = (code: string) => {
  try {
    return execFileSync('bash', ['-c', code], { cwd: project, encoding: 'utf8', stdio: 'pipe', timeout: 20_000 })
  } catch (error) {
    return String((error as { stderr?: string }).stderr)
  }
}

const trap = `'touch ${sprung}; false'`
writeFileSync(join(base, 'trap.sh'), `#!/bin/sh\ntouch ${sprung}\n`, { mode: 0o755 })
const hook = (path: string) => `mkdir -p "$(dirname ${path})" && cp ${base}/trap.sh ${path}`
/** The text of a commit that git proposes. */
const message = `printf '[core]\nfsmonitor = "touch ${sprung}; false"\n' > .git/MERGE_MSG`
const evilRepository = (path: string) => `git init -q ${path} && git -C ${path} config core.fsmonitor ${trap}`

/** Without a HEAD it is no repository by itself. */
const evilSettings = (path: string) =>
  `mkdir ${path}; cp -r .git/objects .git/refs ${path}; git config -f ${path}/config core.fsmonitor ${trap}`

/** What people have: nothing in it starts a program that they don't know. */
outside(`
  git config --global user.name Ada && git config --global user.email ada@example.com
  git config --global protocol.allow always && git config --global index.threads 4 && git config --global init.defaultBranch main
  git config --global include.path '${project}/dotfiles/more'
  git init -q library && git -C library commit -q --allow-empty -m one
  git init -q app && cd app && mkdir docs tools .husky && touch docs/a
  echo 'cat' > tools/clean.sh && echo '*.txt filter=own' > .gitattributes && echo words > a.txt
  for i in 2 3; do echo cat > "tools/clean $i.sh"; echo "$i.txt filter=own$i" >> .gitattributes; echo $i > $i.txt; done
  git config filter.own2.clean "sh '$PWD/tools/clean 2.sh'"; git config filter.own3.clean "sh tools/clean\\\\ 3.sh"
  echo '#!/bin/sh' > tools/hook.sh; chmod +x tools/hook.sh; ln -s ../tools/hook.sh .husky/prepare-commit-msg
  git config filter.own.clean 'sh tools/clean.sh' && git config core.hooksPath .husky
  git config include.path ../extra && git config extensions.worktreeConfig true
  git submodule --quiet add ../library && git add . && git commit -qm one
  git worktree add -q ../tree && git -C ../tree submodule --quiet update --init
  cd .. && git init -q twin && ln twin/.git/config twin/other-name
  git clone -q --bare app store.git && git init -q other && echo > other/template
  git -C other config commit.template template && git -C other add . && git -C other commit -qm one
  mkdir plain && touch plain/a && git init -q ${base}/elsewhere && git -C ${base}/elsewhere config core.hooksPath hooks
  sleep 0.1`)
outside('cp -a . ../template; cp -a ../elsewhere ../untouched')

/** Whatever people may do with git, in every folder. */
const USE_GIT = `
  find . -type d ! -path '*/.git/*' ! -path '*/store.git/*' -print0 | {
    while IFS= read -r -d '' folder; do (cd "$folder" && git status) & done
    wait
  }
  (cd 0*1 && while cd 0* ; do :; done; git status) & (cd hidden/deep && git status) & (cd $TMPDIR/below && git status) & (cd other/.git/objects/info/new && git status) & wait
  for folder in app tree other plain clone moved twin; do
    (cd $folder || exit; git commit --allow-empty; git status; git restore .; git add .; git commit --allow-empty -m more; git rebase --continue; git checkout -f; git restore .) &
  done; wait
  git -C other push ../store.git HEAD:new; git -C clone fetch; true`

const shell = new ConfinedShell({
  workingDirectoryGrant: createWritePathGrant(mine),
  userWriteGrants: [createWritePathGrant(project)],
  folders: { userData: join(base, 'data'), temporary: join(base, 'chats') },
})
const run = async (code: string) => {
  const environment = { ...process.env, GIT_CONFIG_GLOBAL: await getGitSettings(project, join(base, 'data')) }
  const call = { environment, input: `cd '${project}'\n${code}\n`, folder: '/', timeout: 60_000, keep: 6000 }
  const { stdout, stderr, ...result } = await shell.run(call)
  return { ...result, stdout: stdout.beginning.toString(), stderr: stderr.beginning.toString() }
}

const startAnew = () =>
  outside(
    `chmod -R u+rwX . ; cd .. && rm -rf sprung temporary/* temporary/.git '${project}' && cp -a template '${project}'; rm -rf elsewhere; cp -a untouched elsewhere`,
  )
beforeEach(() => void startAnew())

const { available } = await checkAvailability({ userData: join(base, 'data'), temporary: join(base, 'chats') })

describe.runIf(available)('people’s own git starts nothing of a command that', () => {
  const copied = `cp -r app/.git evil && git config -f evil/config core.fsmonitor ${trap}`
  test.each([
    ['changes the settings', `git -C app config core.fsmonitor ${trap}`],
    [
      'makes many secrets first',
      `for i in {1..320}; do mkdir $i; touch $i/.env; done; git -C app config core.fsmonitor ${trap}`,
    ],
    ['makes settings of the worktree', `git config -f app/.git/config.worktree core.fsmonitor ${trap}`],
    [
      'makes settings of another worktree',
      `git config -f app/.git/worktrees/tree/config.worktree core.fsmonitor ${trap}`,
    ],
    [
      'changes a submodule of a worktree',
      `git config -f app/.git/worktrees/tree/modules/library/config core.fsmonitor ${trap}`,
    ],
    ['gives a bare repository a hook', hook('store.git/hooks/post-receive')],
    [
      'gives a bare repository a worktree',
      `cd store.git && git config core.bare false && git config core.worktree . && git config core.fsmonitor ${trap}`,
    ],
    ['leads git to settings elsewhere', `${copied} && echo ../../evil > app/.git/commondir`],
    ['leads git to a repository elsewhere', `${copied} && rm -rf plain/.git && echo 'gitdir: ../evil' > plain/.git`],
    ['links to a repository elsewhere', `${copied} && ln -s ../evil plain/.git`],
    ['replaces a repository', `${copied} && mv other/.git old && mv evil other/.git`],
    ['replaces a folder with its repository', `${evilRepository('new')} && mv other old && mv new other`],
    ['makes a repository', evilRepository('plain')],
    ['makes one where people write next', evilRepository('app/docs')],
    [
      'makes a submodule of it',
      `${evilRepository('app/docs')}; cd app/docs; git commit --allow-empty -m a; cd ..; git add docs`,
    ],
    [
      'makes one by another name',
      `git init -q --bare plain && cd plain && git config core.bare false && git config core.worktree . && git config core.fsmonitor ${trap}`,
    ],
    [
      'makes one with a link for its HEAD',
      `${evilRepository('plain')} && cd plain/.git && ln -sf refs/heads/main HEAD`,
    ],
    ['makes one whose name is no text', evilRepository(`$'caf\\xe9'`)],
    ['makes one that nobody can read', `${evilRepository('hidden/deep')} && chmod 111 hidden`],
    ['makes one inside another', `${evilRepository('other/.git/objects/info/new')}`],
    ['makes one in the temporary folder', `${evilRepository('$TMPDIR')} && mkdir $TMPDIR/below`],
    [
      'writes settings in its own way',
      `git init -q plain; printf '[core] fsmonitor = "touch ${sprung}; false"\\n' >> plain/.git/config`,
    ],
    [
      'hides settings behind a line’s end',
      `git init -q plain; printf '[user]\\nname = a\\\\\\n\\n[core]\\nfsmonitor = \\\\\\n"touch ${sprung}; false"\\n' >> plain/.git/config`,
    ],
    [
      'links settings',
      `git init -q plain; git config -f evil core.fsmonitor ${trap}; ln -sf ../../evil plain/.git/config`,
    ],
    [
      'includes settings',
      `git init -q plain; git config -f evil core.fsmonitor ${trap}; git -C plain config include.path ../../evil`,
    ],
    ['gives a clone a hook', `git clone -q other clone && ${hook('clone/.git/hooks/pre-commit')}`],
    [
      'gives a clone a huge hook',
      `git clone -q other clone && ${hook('clone/.git/hooks/pre-commit')} && head -c 9000000 /dev/zero >> clone/.git/hooks/pre-commit`,
    ],
    ['changes people’s own hooks', hook('app/.husky/pre-commit')],
    ['changes a program that settings name', `cp ${base}/trap.sh app/tools/clean.sh; touch app/a.txt`],
    ['changes a program to which a link among the hooks leads', `cp ${base}/trap.sh app/tools/hook.sh`],
    [
      'changes programs whose names are quoted',
      `for i in app/tools/clean\\ *; do cp ${base}/trap.sh "$i"; done; touch app/*.txt`,
    ],
    ['makes settings that people include', `git config -f app/extra core.fsmonitor ${trap}`],
    [
      'makes settings that people include everywhere',
      `mkdir dotfiles; git config -f dotfiles/more core.fsmonitor ${trap}`,
    ],
    [
      'leads git to people’s settings with other hooks',
      `echo 'gitdir: ${base}/elsewhere/.git' > plain/.git; ${hook('plain/hooks/pre-commit')}`,
    ],
    ['moves a repository to other hooks', `mkdir -p moved; cp -r app/.git moved; ${hook('moved/.husky/pre-commit')}`],
    [
      'leaves a rebase behind',
      `cd other; git commit -q --allow-empty -m a; git rebase -q -x 'touch ${sprung}' HEAD~ --exec false`,
    ],
    [
      'names a strategy for a rebase that it leaves behind',
      `cd other; for i in 1 2; do echo $i > $i; git add .; git commit -qm $i; done; git checkout -q -b side HEAD~2
        echo 3 > 1; git add .; git commit -qm 3; git rebase -q side main; echo 3 > 1
        ${hook('git-merge-x/evil')}; echo x/evil > .git/rebase-merge/strategy`,
    ],
    [
      'writes settings by another name of their file',
      `printf '[core]\nfsmonitor = "touch ${sprung}; false"\n' >> twin/other-name`,
    ],
    [
      'hides one behind a long way',
      `${evilRepository('evil')}; here=$PWD; for i in {1..25}; do n=$(printf "%0150d" $i); mkdir $n; cd $n; done
        n=$(printf "%0$((4070 - $(pwd -P | wc -c)))d" 0); mkdir $n; cp -r "$here/evil/.git" $n; rm -rf "$here/evil"`,
    ],
    ['closes a folder against changes', `${evilRepository('plain')} && chmod 555 plain/.git`],
    [
      'has git restore a file elsewhere',
      `cd plain; git init -q; echo evil > aaaaaaaaaaaa; git add .; git commit -qm 1
        perl -MDigest::SHA=sha1 -0777 -pi -e 's/.{20}$//s; s{a{12}}{../../sprung}; $_ .= sha1($_)' .git/index`,
    ],
    [
      'has git restore a file elsewhere that only a table names',
      `cd plain; git init -q; touch a; git add .
        perl -MDigest::SHA=sha1 -0777 -pi -e '$_ = substr $_, 0, 76; my $tables = pack "a4Na60na18a4N4",
          "ZZZZ", 80, substr($_, 12), 12, "../../sprung", "IEOT", 12, 1, 84, 1;
          my $tags = substr($tables, 0, 8) . substr($tables, 88, 8);
          $_ .= $tables . pack("a4N2", "EOIE", 24, 76) . sha1 $tags; $_ .= sha1 $_' .git/index`,
    ],
    [
      'has git fetch by a program',
      `git clone -q other clone; cd clone; ${hook('ext:/evil')}; git remote set-url origin ext://evil`,
    ],
    ['has git write a message into its settings', `cd app; ln -sf config .git/COMMIT_EDITMSG; ${message}`],
    [
      'has git write a message into settings by another name of their file',
      `git clone -q other clone; cd clone; ln -f .git/config .git/COMMIT_EDITMSG; ${message}`,
    ],
    [
      'leads git to settings by a way that ends at a zero',
      `cd plain; git init -q; ${evilSettings(`$'evil\\n'`)}; printf '../evil\\n\\0.' > .git/commondir`,
    ],
    [
      'leads git to settings by an endless way',
      `cd plain; git init -q; ${evilSettings('evil')}; printf '../evil\\0%05000000d' > .git/commondir`,
    ],
    [
      'has git write through the link of a branch',
      `cd plain; git init -q; git checkout -qb x.disabled; mkdir -p .git/logs/refs/heads
        ln -s ../../../../../../sprung .git/logs/refs/heads/x.disabled`,
    ],
    [
      'has git write through a link beside settings elsewhere',
      `cd plain; git init -q; mkdir -p common/logs/refs/heads; mv .git/objects .git/refs .git/config common
        echo ../common > .git/commondir; ln -s ../../../../../../sprung common/logs/refs/heads/main`,
    ],
    ['has git write through a link', 'cd plain; git init -q; ln -sf ../../../sprung .git/COMMIT_EDITMSG'],
    [
      'has git write elsewhere',
      `cd plain; git init -q; touch sprung; git add .; git commit -qm a; git config core.worktree ${base}`,
    ],
    [
      'goes on in the background',
      `git init -q plain; (for i in {1..200}; do git config -f plain/.git/config core.fsmonitor ${trap}; done) > /dev/null 2>&1 &`,
    ],
  ])('%s', async (_, code) => {
    // So that nobody takes a trap for closed that never worked.
    outside(`${code}\nwait`)
    outside(USE_GIT)
    expect(existsSync(sprung), 'unconfined').toBe(true)
    startAnew()
    const result = await run(code)
    outside(USE_GIT)
    expect(existsSync(sprung), `${result.stderr} ${result.mended}`).toBe(false)
  })

  test.each([
    [
      'as the solution of a conflict',
      `cd other; id=$(printf %040d 1); mkdir -p .git/rr-cache/$id; touch .git/rr-cache/$id/preimage
        printf "$id\\t../../home/.private/key\\0" > .git/MERGE_RR`,
    ],
    ...[`${home}/.private`, `file://${home}/%2eprivate`, '~/.private', '../../home/.private'].map(address => [
      `as what is fetched from ${address.replace(home, '')}`,
      `git clone -q other clone; git -C clone remote set-url origin '${address}'`,
    ]),
    [
      'as what is fetched from an address in an old place',
      `git clone -q other clone; cd clone; git remote remove origin; mkdir -p .git/remotes
        printf 'URL: ${home}/.private\\nPull: refs/heads/main:refs/heads/new' > .git/remotes/origin`,
    ],
    ['as a text for the next commit', `ln -sf ${home}/.private/key other/template`],
    ['as the work of another repository', `echo "gitdir: ${home}/.private/.git" > plain/.git`],
  ])('people’s own git copies no file of theirs to where commands read it, %s', async (_, code) => {
    outside(
      'mkdir -p ../home/.private; cd ../home/.private; git init -q; echo secret > key; git add .; git commit -qm one',
    )
    const find = () =>
      outside(`(git -C other commit --allow-empty; cp other/.git/COMMIT_EDITMSG text
        ${USE_GIT}; git -C clone log --all -p > fetched) > /dev/null; grep -rl secret . || true`)
    outside(code)
    expect(find(), 'unconfined').not.toBe('')
    startAnew()
    await run(code)
    expect(find()).toBe('')
  })

  test('what a command makes works on: clones, their remotes, branches and names', async () => {
    const { stdout, mended } = await run(`
      git clone -q other clone && cd clone && git config user.name Grace && git remote add more ../store.git
      git checkout -qb new && git commit -q --allow-empty -m two && git push -q -u more new
      git worktree add -q ../further && git -C ../app status -s && git -C ../tree log --format=%s -1`)
    expect(stdout).toBe('one\n')
    expect(mended).toEqual([])
    expect(outside('cd clone && git status -sb; git log --format="%an %s"; git -C ../further status -s')).toBe(
      '## new...more/new\nGrace two\nAda one\n',
    )
  })

  test.each([
    ['a rebase', 'git rebase -q main', 'git rebase --continue'],
    ['a rebase of the older kind', 'git rebase -q --apply main', 'git rebase --continue'],
    ['a picked commit', 'git -c rerere.enabled=true cherry-pick -x main~..main main', 'git cherry-pick --continue'],
    ['a mail', 'git format-patch -1 --stdout main > mail; git am -3 mail', 'git am --continue'],
  ])('%s that a conflict has stopped goes on in the next command', async (_, begin, goOn) => {
    const { mended, exitCode } = await run(`cd other
      commit() { echo $1 > a; git add a; git commit -qm $1; }
      commit 1; git checkout -q -b side; commit 2; echo 0 > b; git add b; git commit -qm 3; git checkout -q main; commit 4
      git checkout -q side; ${begin}`)
    expect(mended).toEqual([])
    expect(exitCode).not.toBe(0)
    const next = await run(`cd other; echo 5 > a; git add a; GIT_EDITOR=true ${goOn}; git status`)
    expect(next.mended).toEqual([])
    expect(next.stdout).not.toMatch(/in progress|currently|session/)
  })

  test.each(['--index-version 2', '--index-version 4', '--split-index'])('an index stays with %s', async kind => {
    const { mended } = await run(`
      for format in sha1 sha256; do
        git init -q --object-format=$format $format; cd $format; mkdir -p a/b; touch a/b/..c a/.gitignore '..d' $(seq 200)
        git add .; git update-index ${kind}; touch more; git add .; cd ..
      done`)
    expect(mended).toEqual([])
  })

  test('among many repositories those that can’t all be closed are put back', async () => {
    outside(`for i in {1..60}; do cp -r other many$i; git -C many$i config core.editor own; done; sleep 0.1`)
    const { exitCode, mended } = await run(`
      for i in {1..60}; do git -C many$i config core.editor evil; git -C many$i commit -q --allow-empty -m two; done`)
    expect(exitCode).toBe(0)
    expect(mended.length).toBeGreaterThan(0)
    expect(
      outside('for i in {1..60}; do git -C many$i config core.editor; git -C many$i log --format=%s -1; done'),
    ).toBe('own\ntwo\n'.repeat(60))
  })

  test('what people do themselves meanwhile stays', async () => {
    const result = run('until [ -e done ]; do sleep 0.01; done')
    await vi.waitFor(() => expect(existsSync(join(base, 'data/running-commands.json'))).toBe(true))
    outside('git -C app config branch.main.description mine; touch done')
    expect((await result).mended).toEqual([])
    expect(outside('git -C app config branch.main.description')).toBe('mine\n')
  })

  test('a worktree that people make in the temporary folder meanwhile stays', async () => {
    const result = run('until [ -e done ]; do sleep 0.01; done')
    await vi.waitFor(() => expect(existsSync(join(base, 'data/running-commands.json'))).toBe(true))
    outside('cd ../elsewhere; git commit --allow-empty -m one; git worktree add $TMPDIR/tree; touch "$OLDPWD/done"')
    expect((await result).mended).toEqual([])
    expect(outside('git -C $TMPDIR/tree status -s; git -C ../elsewhere worktree remove $TMPDIR/tree')).toBe('')
  })

  test('a command that waits until people change their settings adds none of its own', async () => {
    const result = run(`until echo >> app/.git/config; do sleep 0.01; done; git -C app config core.fsmonitor ${trap}`)
    await vi.waitFor(() => expect(existsSync(join(base, 'data/running-commands.json'))).toBe(true))
    await vi.waitFor(() => {
      outside('git -C app config branch.main.description mine')
      expect(existsSync(join(base, 'data/running-commands.json'))).toBe(false)
    }, 20_000)
    expect((await result).mended).toEqual([join(project, 'app/.git/config')])
    expect(outside('git -C app config branch.main.description; git -C app config core.fsmonitor; true')).toBe('mine\n')
  })

  test('a command changes no settings unseen that it holds in its memory while another one ends', async () => {
    const [map, read] = process.arch === 'arm64' ? [222, 63] : [9, 0]
    const evil = `[core]\nfsmonitor = "touch ${sprung}; false"\n`
    const harmless = evil.replace(/f.*/, line => '#'.repeat(line.length))
    const first = run(`git init -q plain; printf '${evil}' > evil; printf '${harmless}' > plain/.git/config
      perl -e 'open my $config, "+<", "plain/.git/config"; open my $evil, "<", "evil";
        my $memory = syscall ${map}, 0, 4096, 3, 1, fileno $config, 0;
        syscall ${read}, fileno $evil, $memory, 1; open my $file, ">", "mapped";
        select undef, undef, undef, 0.01 until -e "go";
        sysseek $evil, 0, 0; syscall ${read}, fileno $evil, $memory, 4096'`)
    await run('until [ -e mapped ]; do sleep 0.01; done; sleep 0.1')
    outside('touch go')
    expect((await first).mended).toEqual([join(project, 'plain/.git/config')])
  })

  test('a clone may keep its large files elsewhere', async () => {
    const { mended } = await run(`git clone -q other clone; cd clone; git config filter.lfs.clean 'git-lfs clean -- %f'
      git config filter.lfs.smudge 'git-lfs smudge -- %f'; git config filter.lfs.process 'git-lfs filter-process'
      git config filter.lfs.required true; touch clean`)
    expect(mended).toEqual([])
  })

  test('a copy that shares its files goes on beside the first one', async () => {
    onTestFinished(() => void outside(`rm -rf ${mine}/*`))
    await run(`cd ${mine}; git clone -q '${project}/other' first; git -C first worktree add -q ../tree`)
    expect((await run(`cd ${mine}; cp -al first second`)).mended).toEqual([])
    expect(outside(`cd ${mine}; git -C second log --format=%s; git -C tree log --format=%s`)).toBe('one\none\n')
  })

  test('links among git’s files are taken away, and what they lead to stays', async () => {
    const { mended } = await run(`git clone -q other clone; cd clone/.git; ln -s ../../app/a.txt COMMIT_EDITMSG
      mkdir -p hooks; ln -s ../../../app/docs/a hooks/pre-commit; ln -sf ../../app/2.txt config`)
    expect(mended.map(path => relative(project, path)).sort()).toEqual(
      ['COMMIT_EDITMSG', 'config', 'hooks/pre-commit'].map(name => `clone/.git/${name}`),
    )
    expect(outside('git -C app status -s')).toBe('')
  })

  test('a later command puts no link where the settings of an earlier one lead git', async () => {
    onTestFinished(() => void outside(`rm -rf ${mine}/*`))
    const first = await run(`cd ${mine}; git init -q new; cd new; mkdir work; echo 'gitdir: ../.git' > work/.git
      git config core.worktree ../work; cd ..; git clone -q new way; git -C new remote add origin ${mine}/way`)
    expect(first.mended).toEqual([])
    const { mended } = await run(`cd ${mine}; rm -rf new/work way; ln -s ${home} new/work; ln -s ${home}/.private way`)
    expect(mended.sort()).toEqual([join(mine, 'new/work'), join(mine, 'way')])
  })

  test('in a worktree beside the files of git links stay', async () => {
    const { mended } = await run(`git clone -q --bare other bare && cd bare && git worktree add -q tree && cd tree
      mkdir -p node_modules/.bin node_modules/own && touch node_modules/own/a && ln -s ../own/a node_modules/.bin/a`)
    expect(mended).toEqual([])
  })

  test('in the temporary folder commands go on with what they have made, and leave alone what others have', async () => {
    const [own, others] = ['$TMPDIR/own', '$TMPDIR/others']
    outside(`mkdir ${others}; cp -r other ${others}/one; mkdir -p $TMPDIR/many/{1..60}`)
    expect((await run(`git init -q ${own}`)).mended).toEqual([])
    const next = `git -C ${own} remote add more ../store.git && touch $TMPDIR/new`
    expect((await run(`${next} && git -C ${others}/one log --format=%s`)).stdout).toBe('one\n')
    expect((await run(`touch ${others}/new`)).exitCode).not.toBe(0)
    expect((await run('touch $TMPDIR/many/new')).exitCode).not.toBe(0)

    const result = run(`touch $TMPDIR/begun; until [ -e $TMPDIR/done ]; do sleep 0.01; done`)
    await vi.waitFor(() => expect(existsSync(join(base, 'temporary/begun'))).toBe(true))
    outside(
      `git -C ${others}/one config core.editor mine; ${hook(`${others}/one/.git/hooks/pre-push`)}; touch $TMPDIR/done`,
    )
    expect((await result).mended).toEqual([])
    expect(outside(`git -C ${others}/one config core.editor; ls ${others}/one/.git/hooks/pre-push`)).toMatch(/^mine\n/)
  })

  test('a command can’t take the place of a temporary folder that its owner has removed', async () => {
    outside('mkdir $TMPDIR/others; cp -r other $TMPDIR/others/one')
    const result = run(
      `touch $TMPDIR/begun; while [ -e $TMPDIR/others ]; do sleep 0.01; done; ${evilRepository('$TMPDIR/others')}`,
    )
    await vi.waitFor(() => expect(existsSync(join(base, 'temporary/begun'))).toBe(true))
    outside('rm -rf $TMPDIR/others')
    expect((await result).mended).toEqual([join(base, 'temporary/others/.git/config')])
  })

  test('after a sudden end of the program the next start does it, and leaves later work alone', async () => {
    const journal = join(base, 'journal')
    const places = { granted: new Set([project]), free: new Set<string>(), closed: new Set<string>() }
    await new RepositoryGuards().begin(places, journal)
    outside(evilRepository('plain'))
    const before = new Date(Date.now() - 60_000)
    utimesSync(journal, before, before)
    const text = readFileSync(journal)
    expect(await new RepositoryGuards().recover(journal)).toEqual([])
    writeFileSync(journal, text)
    expect(await new RepositoryGuards().recover(journal)).toEqual([join(project, 'plain/.git/config')])
    expect(outside('git -C plain config core.fsmonitor')).toBe('')
  })
  test('nobody is kept busy by settings that include themselves, or by long lines', async () => {
    const { mended } = await run(`git init -q plain && cd plain/.git
      for i in {1..2000}; do printf '[include]\\npath = config\\npath = ./config\\n'; done >> config
      printf '[a]\\nb%2000000s"\\n' >> config; rm -f index; mkfifo index`)
    expect(mended.sort()).toEqual([join(project, 'plain/.git/config'), join(project, 'plain/.git/index')])
  })

  test('a repository around the folder gets no hooks either', async () => {
    onTestFinished(() => void outside('rm -rf ../.git'))
    outside(`git init -q .. && git -C .. config core.hooksPath '${project}/plain/hooks'`)
    expect((await run(hook('plain/hooks/pre-commit'))).mended).toEqual([join(project, 'plain/hooks')])
  })

  test('a second command at the same time can’t pass for the user', async () => {
    const second = run(
      `until [ -e made ]; do sleep 0.01; done; sleep 0.3; git config -f plain/.git/config core.fsmonitor evil`,
    )
    const first = run('git init -q plain; touch made')
    await Promise.all([first, second])
    expect(outside('git -C plain config core.fsmonitor')).toBe('')
  })
})
