// @vitest-environment node
import { expect, it } from 'vitest'
import { formatTextWithLineBreaks } from './lineBreaks'

// The characters are escaped before line feeds become break tags; the other way round, the
// inserted tags would be escaped too.
it('gives a transcript line breaks, and no other markup', () => {
  expect(formatTextWithLineBreaks('a\nb\n<img src=x onerror="alert(1)"> & \'c\'')).toBe(
    'a<br>b<br>&lt;img src=x onerror=&quot;alert(1)&quot;&gt; &amp; &#39;c&#39;',
  )
})
