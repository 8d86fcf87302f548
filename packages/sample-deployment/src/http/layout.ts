import { html } from 'hono/html'

/** A small page for people who look at the deployment itself. */
export const page = (title: string, body: unknown) =>
  html`<!doctype html>
    <meta charset="utf-8" />
    <title>${title}</title>
    <style>
      body {
        font: 15px/1.6 system-ui;
        max-width: 36rem;
        margin: 4rem auto;
        padding: 0 1rem;
        color: #1f1e1b;
      }
      article {
        border-top: 1px solid #e6e3dc;
        padding: 1rem 0;
      }
      iframe {
        width: 100%;
        height: 20rem;
        border: 0;
      }
      small {
        color: #736f66;
      }
      button {
        display: block;
        width: 100%;
        margin: 0.5rem 0;
        padding: 0.6rem;
        font: inherit;
        text-align: left;
        background: #fff;
        border: 1px solid #d5d1c8;
        border-radius: 8px;
        cursor: pointer;
      }
    </style>
    <h1>${title}</h1>
    ${body}`
