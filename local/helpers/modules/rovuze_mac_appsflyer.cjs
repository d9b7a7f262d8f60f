module.exports = require('./standIns.cjs').attribution
