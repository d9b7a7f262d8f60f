module.exports = require('./standIns.cjs').appReview
