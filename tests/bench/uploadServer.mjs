/** A deployment and its storage for measuring uploads: takes every file and keeps nothing of it. */
import { createServer } from 'node:http'

const server = createServer((request, response) => {
  request.resume().on('end', () => {
    const upload_url = `http://${request.headers.host}/stored`
    response.end(JSON.stringify({ file_id: 'f1', upload_url }))
  })
})
server.listen(0, '127.0.0.1', () => process.send?.(server.address().port))
process.on('disconnect', () => process.exit())
