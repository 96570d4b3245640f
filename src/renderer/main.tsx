// Stands in until the page's start-up and its screens are there: a title bar that works.
import '../bridge/index'

const root = document.getElementById('root')
if (root) root.innerHTML = '<header data-titlebar style="padding:12px">Parlane</header>'
