// Indented as the editor does it, with steps of two.
const pattern = /["'([{]\/*[/*]/g
const half = (width + 1) / 2 / scale

function report(rows, options = {}) {
  const text = `first {
      ${rows.map(row => {
        return `<td>${row.name}
  </td>`
      }).join("}")}
 last`
  if (!text)
    return
  else if (options.short) {
    log(text,
        /* why */ 1)
  }
  for (const row of rows)
    if (row.good)
      count++
    else
      count--
  done()
}

class Gauge extends Base {
  constructor(name) {
    super(name)
    this.limits = {
      low: 0,
      default: 5,
      class: 'a'
    }
  }
  static get unit() { return 'mm' }
  *values() {
    yield 1
  }
  delete($key) {
    const sum = first +
                second
    fetch($key)
        .then(result => {
          use(result)
        })
        .catch(function (error) {
          switch (error.code) {
          case 1:
            retry()
            break
          default:
            giveUp()
          }
        })
    do {
      step()
    } while (going)
    /* a comment
         keeps its shape */
    const list = [
        1,
        2
    ]
  }
}
