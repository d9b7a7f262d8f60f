/*
 * Checks what the sanitiser, the Markdown renderer and the view let through. Some tests compare
 * the returned strings of `sanitizeHtml` and `renderMarkdown`, and the others mount `MarkupView`
 * and read the page, where text that only looks like markup can be told from real elements.
 * Markdown goes through the parser first and the sanitiser second, so the expected strings show
 * the effect of both.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { userEvent } from 'vitest/browser'
import { h } from 'vue'
import { put } from '../testing/stage'
import MarkupView from './MarkupView.vue'
import { renderMarkdown } from './markdown'
import { sanitizeHtml } from './sanitize'

// Takes the `desktopAPI` stub away again, even when its test fails before the end.
afterEach(() => vi.unstubAllGlobals())

// A null in the second place means that the markup must come out unchanged. The tab inside
// "javascript:" is there because browsers drop tabs when they read an address, so a plain
// comparison of the text would miss it.
it.each([
  ['<p onclick="run()" style="position:fixed" class="el-overlay" data-x="1">a</p>', '<p>a</p>'],
  ['<script>run()</script><style>*{}</style><iframe src="https://a.example"></iframe>a', 'a'],
  ['<img src="x" onerror="run()">', '<img>'],
  [
    '<a href=" java\tscript:run()">a</a><a href="file:///etc">b</a><a href="/home">c</a>',
    '<a>a</a><a>b</a><a>c</a>',
  ],
  ['<form action="https://a.example"><input name="password"></form><svg onload="run()"></svg>', ''],
  ['<ol start="3"><li><img src="https://a.example/a.png" width="20"></li></ol>', null],
])('the wide list makes %s safe', (html, expected) => {
  // Only null falls back to the input: the empty string expected for the form is compared as it
  // is.
  expect(sanitizeHtml(html, 'wide')).toBe(expected ?? html)
})

// The first-level heading and the link lose their tags but keep their words, while the
// second-level heading and the bold text pass whole.
it('the narrow list keeps the text of what it removes', () => {
  expect(renderMarkdown('# One\n## Two\n**bold** [link](https://a.example)', 'narrow')).toBe(
    'One\n<h2>Two</h2>\n<p><strong>bold</strong> link</p>\n',
  )
})

// Tags are escaped before the sanitiser sees them, so it finds text and keeps it. Without that the
// unclosed `<style>` in the first row could swallow the rest of the sentence. An image leaves only
// its description, so its address is not requested.
it.each([
  ['The <style> block moves\n\n- [ ] next', 'The <style> block moves☐ next'],
  ['<script>run()</script>\n\nafter', '<script>run()</script>after'],
  ['`a` is a List<Order>', 'a is a List<Order>'],
  ['![plan](https://a.example/?text=secret)', 'plan'],
])('takes markup in Markdown for text: %s', (markdown, text) => {
  const stage = put(() => h(MarkupView, { source: markdown }))
  const shown = document.querySelector('.markup')!
  // Line breaks between blocks are of no interest here and are removed before comparing.
  expect(shown.textContent!.replaceAll('\n', '')).toBe(text)
  expect(shown.querySelector('img, script, style')).toBeNull()
  stage.clear()
})

// Two signs at three depths make six cases. Where the parser gives up, `parse` returns the escaped
// source in a `<pre>`, so the innermost word must survive either way.
it.each(['> ', '- '].flatMap((sign) => [600, 3000, 20_000].map((depth) => [sign, depth] as const)))(
  'shows a text that nests "%s" %i times',
  (sign, depth) => {
    const markdown = `${sign.repeat(depth)}deep`
    expect(renderMarkdown(markdown, 'wide')).toContain('deep')
  },
)

it('shows which tasks are done, and hands a link to the system', async () => {
  // Stands in for the desktop shell's bridge and records the addresses it is given.
  const openExternalUrl = vi.fn<(url: string) => Promise<void>>(async () => undefined)
  vi.stubGlobal('desktopAPI', { openExternalUrl })
  const stage = put(() => h(MarkupView, { source: '- [x] [**sent**](https://a.example/b)\n- [ ] open' }))
  expect([...document.querySelectorAll('li')].map((one) => one.textContent)).toEqual(['☑ sent', '☐ open'])
  // The bold text lies inside the link, so the click's target is the `strong` element, and the
  // view has to find the link around it. Exactly one call with the link's address is expected.
  await userEvent.click(document.querySelector('strong')!)
  stage.clear()
  expect(openExternalUrl.mock.calls).toEqual([['https://a.example/b']])
})
