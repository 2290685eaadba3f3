/*
 * Types Hono so that `http.env` carries Node's raw request and response.
 */
import type { HttpBindings } from '@hono/node-server';
import type { Context, Hono } from 'hono';

export type App = Hono<{ Bindings: HttpBindings }>;
export type HttpContext = Context<{ Bindings: HttpBindings }>;
