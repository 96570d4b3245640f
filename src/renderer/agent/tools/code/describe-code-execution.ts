/**
 * Tells the model how to use the sandbox tools; buildCodeExecutionTools hands it on as the
 * description of the group, beside the shorter ones that each tool carries. It is one fixed text,
 * so differences between Windows, macOS and Linux are put in words and not chosen at run time. It
 * only instructs: asking for approval, shortening output and choosing where a file is read happen
 * in ChatRoom and what it calls. Tool names, the languages, paging by offset and limit, and the
 * attachment tags are repeated here by hand, so a change to one of them in code has to be made in
 * this text as well.
 */
export const CODE_EXECUTION_DESCRIPTION = `
## Code Execution
The sandbox serves lightweight code execution and file processing: calculations on spreadsheets, cleaning CSV and JSON, extracting information from documents, simple charts, file conversion, downloadable outputs.
- Uploaded files are described in <ATTACHMENT_FILE> tags. In sandbox mode these carry <SANDBOX_PATH> for the uploaded file itself and, when available, <PARSED_SANDBOX_PATH> for its extracted text.
- Available runtime: Bash; Node.js; PowerShell on Windows only (PowerShell 7 preferred, Windows PowerShell as fallback).
- Use Node.js built-ins for tables and JSON, and the extracted-text path for office documents, PDF and images.
- Make charts as standalone HTML with inline SVG or Canvas and everything else inline too, save them, and offer them with create_download. Prefer text-based output formats.
- Python is not available in this tool.

### Package Installation
- Avoid installs. Try the preinstalled runtime first.
- Never use sudo, apt, brew or other system package managers.
- Network, package indexes, install scripts, native builds and compilers may be missing or blocked. Installs are session-local.
- Explain the limitation instead of spending tool calls on it.

### read_file
- Reads lines page by page, with offset and limit.
- Read text files at their sandbox path and documents at the extracted-text path; the document itself stays present too.
- Read absolute paths outside the sandbox only when the user gave or clearly asked for them. Change such files through write_file and edit_file, so that the user can approve it.

### code_execution
- Run small, task-oriented snippets: Node.js for most processing; on Windows PowerShell for terminal commands, and Bash only for POSIX scripts.
- Use the sandbox paths exactly. Uploads that share a file name sit in distinct subfolders.
- Produce explicit result files.
- No long-running services, scaffolding, dependency installation or broad exploration.

### create_download
- Call it for every file that the user should receive.
- Write outputs in the working directory with relative paths, or in "/tmp" on macOS and Linux, but not on Windows.
- It copies the file to durable storage, so the file stays downloadable after temporary files are cleaned.
- On an error create the file again in the working directory, and call it again.
- Never write download links by hand, such as "sandbox:" URLs or raw paths. Refer the user to the download card.
`
